import { randomBytes } from 'node:crypto';
import { type Ask, json, type Reply, redirect } from '../../web';
import { FREE_USER, PASSWORD, VIP_USER, type Vip } from './known';
import { type Route, type Routes, refuse } from './routes';

const MAX_FAILURES = 5;
const LOCKED_MS = 60_000;
const RELAY_MS = 60_000;

export interface Account {
  user: string;
  password: string;
  vip: Vip | null;
  /** When the wrong passwords came. */
  failures: number[];
}

interface Session {
  account: Account;
  device: { id: string; name: string };
}

export const accounts = new Map<string, Account>([
  [FREE_USER, { user: FREE_USER, password: PASSWORD, vip: null, failures: [] }],
  [VIP_USER, { user: VIP_USER, password: PASSWORD, vip: { state: 'permanent' }, failures: [] }],
]);
export const sessions = new Map<string, Session>();
const relays = new Map<string, { account: Account; until: number }>();

const tokenOf = ({ headers }: Ask) => /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '';
const nameOf = (user: unknown) => (typeof user === 'string' ? user.toLowerCase() : '');

/** Whose token a request carries, and from which device. */
export const sessionOf = (ask: Ask): Session | undefined => sessions.get(tokenOf(ask));

/** A route for the signed-in alone. */
export const signedIn =
  (route: (session: Session, body: Record<string, unknown>, ask: Ask) => ReturnType<Route>): Route =>
  (ask, body) => {
    const session = sessionOf(ask);
    return session ? route(session, body, ask) : refuse(401, 'Your sign-in has expired. Sign in again.');
  };

/** The part of an answer that tells what the account may do. */
export function standingOf({ user, vip }: Account) {
  const hasEnded =
    vip?.state === 'expired' || (vip?.state === 'active' && Number(vip.expiresAt) < Date.now());
  const isVip = vip !== null && !hasEnded;
  const features = ['music.download', 'music.import', 'theme.custom', 'android.icon'];
  return {
    user,
    rights: {
      tier: isVip ? 'VIP' : 'FREE',
      features: Object.fromEntries(features.map((name) => [name, isVip])),
      limits: { musicPlaylists: isVip ? null : 3, profiles: isVip ? 5 : 2, filmLists: isVip ? null : 2 },
    },
    vip: hasEnded ? { ...vip, state: 'expired' } : vip,
  };
}

/** Whom a code signs in on the film website. It serves once. */
export function redeemRelayCode(code: string): Account | undefined {
  const relay = relays.get(code);
  relays.delete(code);
  return relay && relay.until > Date.now() ? relay.account : undefined;
}

function openSession(account: Account, device: unknown): Reply {
  const { id = '', name = '' } = (device ?? {}) as Partial<Session['device']>;
  const token = randomBytes(24).toString('base64url');
  sessions.set(token, { account, device: { id, name } });
  return json({ token, ...standingOf(account) });
}

export const accountRoutes: Routes = {
  'POST /api/account/register': (_ask, { user, password, device }) => {
    const name = nameOf(user);
    if (!/^[\p{L}\d._-]{3,32}$/u.test(name)) return refuse(400, 'A name has 3 to 32 letters or digits.');
    if (typeof password !== 'string' || password.length < 15)
      return refuse(400, 'This password is too short.');
    if (accounts.has(name)) return refuse(409, 'This name is already taken.');
    const account = { user: name, password, vip: null, failures: [] };
    accounts.set(name, account);
    return openSession(account, device);
  },
  'POST /api/account/login': (_ask, { user, password, device }) => {
    const account = accounts.get(nameOf(user));
    const lately = account?.failures.filter((at) => at > Date.now() - LOCKED_MS) ?? [];
    if (lately.length >= MAX_FAILURES) return refuse(429, 'Too many attempts. Try again in a minute.');
    if (account && account.password === password) return openSession(account, device);
    account?.failures.push(Date.now());
    return refuse(401, 'Wrong name or password.');
  },
  'POST /api/account/logout': signedIn((_session, _body, ask) => {
    sessions.delete(tokenOf(ask));
    return { status: 204 };
  }),
  'POST /api/account/devices': signedIn(({ account }) => {
    const own = [...sessions.values()].filter((session) => session.account === account);
    const devices = new Map(own.map(({ device }) => [device.id, device]));
    return json({ devices: [...devices.values()], ...standingOf(account) });
  }),
  'POST /api/account/relay': signedIn(({ account }) => {
    const code = randomBytes(16).toString('hex');
    relays.set(code, { account, until: Date.now() + RELAY_MS });
    return json({ code });
  }),
  'GET /discord': () => redirect('https://discord.world.test/selvo'),

  // What the maker does by hand.
  'POST /maker/vip': (_ask, { user, vip }) => {
    const account = accounts.get(nameOf(user));
    if (account) account.vip = vip as Vip | null;
    return account && json({});
  },
  'POST /maker/end-tokens': (_ask, { user }) => {
    for (const [token, { account }] of sessions) if (account.user === nameOf(user)) sessions.delete(token);
    return json({});
  },
};
