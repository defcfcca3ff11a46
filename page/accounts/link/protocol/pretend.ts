/** Wires and a broker in memory, for the tests. */

import { LinkFailure } from './failure';
import { Inbox } from './inbox';
import { randomBytes } from './keys';
import type { Call, OpenLine } from './line';
import { Wire } from './wire';

type Ends = [caller: Wire, answerer: Wire];

export function wirePair(): Ends {
  const fingerprints = [randomBytes(32), randomBytes(32)] as const;
  const end = (own: 0 | 1, remote: 0 | 1) =>
    new Wire({
      ownFingerprint: fingerprints[own],
      remoteFingerprint: fingerprints[remote],
      send: (frame) => ends[remote].arrived(frame),
      close: () => ends[remote].lost(),
    });
  const ends: Ends = [end(0, 1), end(1, 0)];
  return ends;
}

/** Two connections, with somebody between them who passes every frame on unchanged. */
export function relay(): Ends {
  const [[caller, left], [right, answerer]] = [wirePair(), wirePair()];
  const pass = async (from: Wire, to: Wire) => {
    for (;;) to.send(await from.receive());
  };
  pass(left, right).catch(() => right.close());
  pass(right, left).catch(() => left.close());
  return [caller, answerer];
}

export function pretendBroker(connect = wirePair): OpenLine {
  const waiting = new Map<string, (call: Call) => void>();
  return async (address, signal) => {
    const left = new AbortController();
    const calls = new Inbox<Call>(left.signal);
    const own = (wire: Wire) => {
      signal.addEventListener('abort', () => wire.close());
      return wire;
    };
    const leave = () => {
      if (!left.signal.aborted) waiting.delete(address);
      left.abort(new LinkFailure('closed'));
    };
    waiting.set(address, ({ from, wire }) => calls.put({ from, wire: own(wire) }));
    signal.addEventListener('abort', leave);
    return {
      leave,
      nextCall: () => calls.next(),
      async dial(wanted) {
        const ring = waiting.get(wanted);
        if (!ring) throw new LinkFailure('absent');
        const [caller, answerer] = connect();
        ring({ from: address, wire: answerer });
        return own(caller);
      },
    };
  };
}
