import { execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { Socket } from 'node:net';
import { constants } from 'node:os';
import { join, resolve } from 'node:path';
import { json as readJson } from 'node:stream/consumers';
import { makeCertificate } from './certificate';
import type { WorldControl } from './control';
import { Events } from './events';
import { startNameServer } from './names';
import { services } from './services';
import { createWeb, listen, serviceFinder } from './web';
import { installYtDlp, runYtDlp } from './yt-dlp';

/** A public address by every rule, yet nobody's: it is kept for examples. */
const ADDRESS = '203.0.113.10';
const MADE_UP = 'world.test';

/** Builds the world in the empty namespace we are in and runs the command there. Ends with it, by its exit code. */
export async function liveIn(folder: string, command: string[], keptHome?: string): Promise<never> {
  new Socket({ fd: 3 }).on('close', () => process.exit(1)).resume();
  process.on('SIGINT', () => {});
  setUpNetwork(folder);

  const events = new Events();
  const findService = serviceFinder(services);
  const made = new Map<string, string[][]>();
  const hosts = [...services.flatMap((service) => service.hosts), `*.${MADE_UP}`];
  const { certificate, key } = makeCertificate(hosts);
  writeFileSync(join(folder, 'certificate.pem'), certificate);
  const control = join(folder, 'control');
  await Promise.all([
    startNameServer((host) => {
      const addresses = made.get(host);
      if (addresses) return addresses.length > 1 ? addresses.shift() : addresses[0];
      return findService(host) && [ADDRESS];
    }),
    listen(createWeb(findService, events), { cert: certificate, key }),
    startControl(control, events, made),
  ]);
  installYtDlp(join(folder, 'yt-dlp'), control);
  process.exit(await runCommand(command, { ...process.env, ...surroundings(folder, control, keptHome) }));
}

function setUpNetwork(folder: string): void {
  const steps = [
    'link set lo up',
    'link add world type veth peer name outside',
    `address add ${ADDRESS}/24 dev world`,
    'link set outside up',
    'link set world up',
    'route add default via 203.0.113.1',
  ];
  execFileSync('ip', ['-batch', '-'], { input: steps.join('\n') });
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

function switchNetwork(on: boolean): void {
  execFileSync('ip', ['link', 'set', 'world', on ? 'up' : 'down']);
  if (on) execFileSync('ip', ['route', 'replace', 'default', 'via', '203.0.113.1']);
}

function startControl(path: string, events: Events, made: Map<string, string[][]>): Promise<Server> {
  const commands: { [K in keyof WorldControl]: (...args: Parameters<WorldControl[K]>) => unknown } = {
    trouble: (target, trouble) => events.trouble(target, trouble),
    calm: (target) => events.calm(target),
    asked: (target) => events.askedOf(target),
    untilAsked: (target, count, ended) => events.untilAsked(target, count, ended),
    network: switchNetwork,
    name: (host, ...addresses) => void made.set(host, addresses),
    reset: () => {
      events.reset();
      made.clear();
      switchNetwork(true);
    },
  };
  const answers = new Map<string, (args: never) => unknown>([
    ...Object.entries(commands).map(
      ([name, run]) =>
        [`/${name}`, (args: never[]) => (run as (...args: never[]) => unknown)(...args)] as const,
    ),
    ['/yt-dlp', (args: string[]) => runYtDlp(args, events)],
  ]);
  const server = createServer((request, response) => {
    void readJson(request)
      .then((args) => answers.get(request.url ?? '')?.(args as never))
      .then(
        (answer) => response.end(answer === undefined ? '' : JSON.stringify(answer)),
        (error: unknown) => response.writeHead(500).end(String(error)),
      );
  });
  return new Promise((done) => server.listen(path, () => done(server)));
}

/** The surroundings in which programs take the world for the real one, and leave the real home alone. */
function surroundings(folder: string, control: string, keptHome?: string): NodeJS.ProcessEnv {
  const home = keptHome ? resolve(keptHome) : join(folder, 'home');
  const folders = {
    HOME: home,
    XDG_CONFIG_HOME: join(home, '.config'),
    XDG_DATA_HOME: join(home, '.local/share'),
    XDG_CACHE_HOME: join(home, '.cache'),
    XDG_STATE_HOME: join(home, '.local/state'),
    PLOVIK_DATA_DIR: join(home, 'selvo'),
    TMPDIR: join(folder, 'tmp'),
  };
  for (const path of Object.values(folders)) mkdirSync(path, { recursive: true });
  const certificate = join(folder, 'certificate.pem');
  return {
    ...folders,
    SELVO_WORLD: control,
    SELVO_WORLD_FOLDER: undefined,
    NODE_EXTRA_CA_CERTS: certificate,
    SSL_CERT_FILE: certificate,
    CURL_CA_BUNDLE: certificate,
    PLOVIK_FLAGS: 'ignore-certificate-errors',
    PLOVIK_YTDLP: join(folder, 'yt-dlp'),
    PLOVIK_FFMPEG: execFileSync('sh', ['-c', 'command -v ffmpeg'], { encoding: 'utf8' }).trim(),
    // The X server looks for its key in the home folder unless told otherwise.
    XAUTHORITY: process.env.XAUTHORITY ?? join(process.env.HOME ?? '', '.Xauthority'),
  };
}

export function runCommand([program = 'true', ...args]: string[], env = process.env): Promise<number> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { env, stdio: 'inherit' });
    child.on('error', reject);
    child.on('exit', (code, signal) => resolve(code ?? 128 + constants.signals[signal ?? 'SIGTERM']));
  });
}
