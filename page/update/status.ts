import type { UpdateStatus } from '../../shared/bridge/records';

/** The host's status as this page knows it. On phones there is no host, and the pages update themselves. */
export interface PageUpdateStatus extends Partial<UpdateStatus> {
  /** Phones: the version of a newer phone application. */
  apk?: string | null;
  /** Phones: that application is being downloaded and installed. */
  installing?: boolean;
  /** Phones: the system asks whether this application may install others. */
  permission?: boolean;
}

/** What the listener can ask for. The status tells what came of it. */
export interface Updates {
  isPhone: boolean;
  search(): void;
  /** Starts the version that is ready. */
  restart(): void;
  /** Gets the application that a new version needs. */
  getApplication(): void;
}

let status: PageUpdateStatus = {};
const views: (() => void)[] = [];

export function updateStatus(): PageUpdateStatus {
  return status;
}

export function changeUpdateStatus(changes: PageUpdateStatus): void {
  status = { ...status, ...changes };
  for (const draw of views) draw();
}

/** Draws a view now and after every change. */
export function followUpdates(draw: () => void): void {
  views.push(draw);
  draw();
}
