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
