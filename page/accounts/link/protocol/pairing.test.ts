import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import type { Bytes } from '../../../library/sharing/bytes';
import { LinkFailure } from './failure';
import { shakeHands } from './handshake';
import { addressOfSecret, randomAddress, randomBytes, secretOfCode } from './keys';
import { invite, join, type Link, type Party } from './pairing';
import { pretendBroker, relay, wirePair } from './pretend';

let secret: Bytes;
beforeAll(async () => {
  secret = await secretOfCode('ABCDEFGH');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

const undecided = () => new Promise<boolean>(() => {});
const outcome = (linking: Promise<unknown>) =>
  linking.then(
    () => 'linked',
    (error: unknown) => (error instanceof LinkFailure ? error.reason : 'left'),
  );

function person(name: string, openLine: Party['openLine'], own: Partial<Party> = {}) {
  const asked: { name: string; digits: string }[] = [];
  const links = new Set<Link>();
  const party: Party = {
    device: { id: name, name },
    address: randomAddress(),
    openLine,
    signal: new AbortController().signal,
    confirm: async (other, digits) => asked.push({ name: other.name, digits }) > 0,
    keep: async (link) => Boolean(links.add(link)),
    drop: (link) => links.delete(link),
    ...own,
  };
  return { ...party, asked, links };
}

/** Resolves once the code is on show. */
function showCode(party: Party): Promise<{ result: Promise<string> }> {
  return new Promise((resolve) => {
    const result: Promise<string> = outcome(invite(secret, party, () => resolve({ result })));
  });
}

describe('linking with a code', () => {
  test('both see the same digits and keep the same new key, and the code is used up', async () => {
    const broker = pretendBroker();
    const [desk, laptop] = [person('desk', broker), person('laptop', broker)];
    const { result } = await showCode(desk);
    const { key } = await join(secret, laptop);
    expect(await result).toBe('linked');

    const digits = laptop.asked[0]?.digits;
    expect(digits).toMatch(/^\d{6}$/);
    expect(desk.asked).toEqual([{ name: 'laptop', digits }]);
    expect([...desk.links]).toEqual([{ ...laptop.device, address: laptop.address, key }]);
    expect([...laptop.links]).toEqual([{ ...desk.device, address: desk.address, key }]);
    expect(await outcome(join(secret, person('late', broker)))).toBe('absent');
  });

  test('a wrong code finds nobody, and the right one still works', async () => {
    const broker = pretendBroker();
    await showCode(person('desk', broker));
    expect(await outcome(join(await secretOfCode('ABCDEFGJ'), person('laptop', broker)))).toBe('absent');
    expect(await outcome(join(secret, person('laptop', broker)))).toBe('linked');
  });

  const no = async () => false;
  test.each<[string, Partial<Party>, Partial<Party>, string[]]>([
    ['the inviter says no', { confirm: no }, {}, ['declined', 'refused']],
    ['the joiner says no', {}, { confirm: no }, ['refused', 'declined']],
    [
      'one says no while the other hesitates',
      { confirm: undecided },
      { confirm: no },
      ['refused', 'declined'],
    ],
    ['the inviter has no room', { keep: no }, {}, ['not-kept', 'not-kept']],
    ['the joiner has no room', {}, { keep: no }, ['not-kept', 'not-kept']],
  ])('neither is linked when %s', async (_, inviter, joiner, reasons) => {
    const broker = pretendBroker();
    const [desk, laptop] = [person('desk', broker, inviter), person('laptop', broker, joiner)];
    const { result } = await showCode(desk);
    expect(await Promise.all([result, outcome(join(secret, laptop))])).toEqual(reasons);
    expect([...desk.links, ...laptop.links]).toEqual([]);
    expect(await outcome(join(secret, person('late', broker)))).toBe('absent');
  });

  test('who says yes alone gets no key, and the question ends when they leave', async () => {
    const broker = pretendBroker();
    const { result } = await showCode(person('desk', broker, { confirm: undecided }));
    const line = await broker(randomAddress(), new AbortController().signal);
    const wire = await line.dial(await addressOfSecret(secret));
    const { channel } = await shakeHands(wire, 'caller', secret, { id: 'thief', name: '' });
    await channel.send({ type: 'answer', yes: true });
    await channel.send({ type: 'link', address: randomAddress() });
    wire.lost();
    expect(await result).toBe('closed');
    await expect(channel.receive()).rejects.toThrow('closed');
  });

  test('a relay in the middle gets no question onto either screen, and three tries end the code', async () => {
    const broker = pretendBroker(relay);
    const [desk, laptop] = [person('desk', broker), person('laptop', broker)];
    const { result } = await showCode(desk);
    for (const expected of ['unproven', 'unproven', 'unproven', 'absent']) {
      expect(await outcome(join(secret, laptop))).toBe(expected);
    }
    expect(await result).toBe('too-many-tries');
    expect([...desk.asked, ...laptop.asked]).toEqual([]);
  });

  test('a code ends after ten minutes, or when it is put away', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const broker = pretendBroker();
    const forgotten = await showCode(person('desk', broker));
    vi.advanceTimersByTime(10 * 60_000);
    expect(await forgotten.result).toBe('expired');

    const leaving = new AbortController();
    const putAway = await showCode(person('desk', broker, { signal: leaving.signal }));
    leaving.abort();
    expect(await putAway.result).toBe('left');
    expect(await outcome(join(secret, person('laptop', broker)))).toBe('absent');
  });
});

describe('the handshake', () => {
  const device = { id: 'one', name: 'One' };

  test('someone in the middle who knows the code shows two different numbers', async () => {
    const [[caller, left], [right, answerer]] = [wirePair(), wirePair()];
    const [here, , , there] = await Promise.all([
      shakeHands(caller, 'caller', secret, device),
      shakeHands(left, 'answerer', secret, device),
      shakeHands(right, 'caller', secret, device),
      shakeHands(answerer, 'answerer', secret, device),
    ]);
    expect(here.digits).not.toBe(there.digits);
  });

  test('a caller with another key is sent nothing but a nonce', async () => {
    const [caller, answerer] = wirePair();
    const sent = vi.spyOn(answerer.transport, 'send');
    const calling = outcome(shakeHands(caller, 'caller', randomBytes(32), device));
    expect(await outcome(shakeHands(answerer, 'answerer', secret, device))).toBe('unproven');
    expect(await calling).toBe('closed');
    expect(sent).toHaveBeenCalledOnce();
  });

  test('a caller is held to the nonce that it promised', async () => {
    const [caller, answerer] = wirePair();
    caller.send(randomBytes(32));
    caller.send(randomBytes(32));
    await expect(shakeHands(answerer, 'answerer', secret, device)).rejects.toThrow('promised');
  });

  test('ten seconds of silence close the wire', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const [caller, answerer] = wirePair();
    const answering = outcome(shakeHands(answerer, 'answerer', secret, device));
    vi.advanceTimersByTime(10_000);
    expect(await answering).toBe('unproven');
    expect(caller.ended.aborted).toBe(true);
  });
});
