import { execFileSync } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** A public address by every rule, yet nobody's: it is kept for examples. */
export const ADDRESS = '203.0.113.10';

const plugIn = [
  `address replace ${ADDRESS}/24 dev world`,
  'link set world up',
  'route replace default via 203.0.113.1',
];
const plugOut = [`address delete ${ADDRESS}/24 dev world`, 'link set world down'];

const ip = (steps: string[]): void => void execFileSync('ip', ['-batch', '-'], { input: steps.join('\n') });

/** The network of the empty namespace we are in: a cable that leads nowhere, and the world's own name server. */
export class Network {
  isOn = true;

  constructor(folder: string) {
    ip(['link set lo up', 'link add world type veth peer name outside', 'link set outside up', ...plugIn]);
    const files = {
      '/etc/hosts': '127.0.0.1 localhost\n::1 localhost\n',
      '/etc/resolv.conf': 'nameserver 127.0.0.1\n',
      '/etc/nsswitch.conf': 'hosts: files dns\npasswd: files\ngroup: files\n',
    };
    for (const [path, text] of Object.entries(files)) {
      if (!existsSync(path)) continue;
      const own = join(folder, path.slice('/etc/'.length));
      writeFileSync(own, text);
      execFileSync('mount', ['--bind', own, path]);
    }
  }

  switch(on: boolean): void {
    if (on !== this.isOn) ip(on ? plugIn : plugOut);
    this.isOn = on;
  }
}
