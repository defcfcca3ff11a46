/** New versions, as the page shows them. The host finds them; on phones, which have no host, the pages do. */

import type { HostApi } from '../../shared/bridge/host-api';
import { drawUpdateBanner } from './banner';
import { findPhone, type PhoneNative } from './phone/native';
import { PhoneUpdates } from './phone/updates';
import { drawUpdateRow } from './row';
import { changeUpdateStatus, followUpdates, type Updates, updateStatus } from './status';

let updates: Updates | null = null;

/** For scripts beside the page's own. */
export const SelvoUpdate = {
  check: () => updates?.search(),
  status: updateStatus,
};

/** Comes early: a phone may open a new version's pages in place of this one. */
export function startUpdates(): void {
  const phone = findPhone();
  if (window.hostAPI) updates = followHost(window.hostAPI.selvoUpdate);
  else if (phone) updates = startOnPhone(phone);
}

/** Shows the updates on the music page, once its settings are there. */
export function showUpdates(): void {
  const found = updates;
  if (!found) return;
  followUpdates(() => {
    drawUpdateRow(found);
    drawUpdateBanner(found);
  });
}

function followHost(host: HostApi['selvoUpdate']): Updates {
  host.onChange(changeUpdateStatus);
  // Without an answer the row says nothing in particular until the host pushes its status.
  host.status().then(changeUpdateStatus, () => {});
  return {
    isPhone: false,
    search() {
      changeUpdateStatus({ checking: true, failed: false });
      host.check().then(changeUpdateStatus, () => changeUpdateStatus({ checking: false, failed: true }));
    },
    restart: host.restart,
    getApplication: host.download,
  };
}

function startOnPhone(phone: PhoneNative): Updates {
  const found = new PhoneUpdates(phone);
  void found.start();
  return found;
}
