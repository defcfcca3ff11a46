/**
 * Messages over a wire, sealed with one key for each direction.
 *
 * A message is JSON, cut into frames. A frame is the AES-GCM of one byte (1 on the message's last frame) and a
 * piece of the text. Its IV is its number and isn't sent, so a frame that is repeated, left out or moved
 * doesn't open.
 */

import type { Bytes } from '../../../library/sharing/bytes';
import { isRecord } from '../../../shell/base';
import { LinkFailure } from './failure';
import { MAX_FRAME, type Wire } from './wire';

const TAG_BYTES = 16;
const PIECE_BYTES = MAX_FRAME - TAG_BYTES - 1;
/** Enough for whatever is said before data flows. */
const SHORT_MESSAGE = 2048;

export type Message = Record<string, unknown> & { type: string };

export class Channel {
  private sent = 0;
  private received = 0;
  private sending = Promise.resolve();

  constructor(
    readonly wire: Wire,
    private readonly ownKey: CryptoKey,
    private readonly remoteKey: CryptoKey,
  ) {}

  /** Messages leave in the order of the calls. Never fails: what goes wrong ends the wire. */
  send(message: Message): Promise<void> {
    const text = new TextEncoder().encode(JSON.stringify(message));
    this.sending = this.sending
      .then(() => this.sendInFrames(text))
      .catch((error: unknown) => this.wire.close(new LinkFailure('closed', String(error))));
    return this.sending;
  }

  /** Anything but a sound message of at most `limit` bytes ends the wire. */
  async receive(limit = SHORT_MESSAGE): Promise<Message> {
    try {
      const message: unknown = JSON.parse(await this.receiveText(limit));
      if (isRecord(message) && typeof message.type === 'string') return { ...message, type: message.type };
      throw new LinkFailure('unproven', 'a message without a type');
    } catch (error) {
      const failure = error instanceof LinkFailure ? error : new LinkFailure('unproven', 'a wrong frame');
      this.wire.close(failure);
      throw failure;
    }
  }

  /** The next message, which has to be of this type. */
  async expect(type: string): Promise<Message> {
    const message = await this.receive();
    if (message.type !== type) throw new LinkFailure('unproven', `another message than ${type}`);
    return message;
  }

  private async sendInFrames(text: Bytes): Promise<void> {
    for (let at = 0; at < text.length && !this.wire.ended.aborted; at += PIECE_BYTES) {
      const piece = text.subarray(at, at + PIECE_BYTES);
      const plain = new Uint8Array(1 + piece.length);
      plain[0] = Number(at + PIECE_BYTES >= text.length);
      plain.set(piece, 1);
      this.wire.send(new Uint8Array(await crypto.subtle.encrypt(numbered(this.sent++), this.ownKey, plain)));
    }
  }

  private async receiveText(limit: number): Promise<string> {
    const decoder = new TextDecoder();
    let text = '';
    for (let size = 0; ; ) {
      const frame = await this.wire.receive();
      const plain = new Uint8Array(
        await crypto.subtle.decrypt(numbered(this.received++), this.remoteKey, frame),
      );
      size += plain.length - 1;
      if (size > limit) throw new LinkFailure('unproven', `a message of over ${limit} bytes`);
      const isLast = plain[0] === 1;
      text += decoder.decode(plain.subarray(1), { stream: !isLast });
      if (isLast) return text;
    }
  }
}

function numbered(frame: number): AesGcmParams {
  const iv = new DataView(new ArrayBuffer(12));
  iv.setBigUint64(4, BigInt(frame));
  return { name: 'AES-GCM', iv };
}
