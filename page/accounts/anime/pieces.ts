/** A snapshot of the site comes as Base64 in pieces, since a console line is short. */

const MAX_PIECES = 4000;

export class SnapshotPieces {
  private underWay: { id: string; hash: string; count: number; texts: Map<number, string> } | undefined;

  /** Gives the snapshot with its last piece. A piece of another snapshot drops the unfinished one. */
  add({ id, d, h, n, i }: Record<string, unknown>): { hash: string; value: unknown } | null {
    const [count, index] = [Number(n), Number(i)];
    if (typeof id !== 'string' || typeof d !== 'string' || typeof h !== 'string') return null;
    if (![count, index].every(Number.isInteger) || count > MAX_PIECES || index < 0 || index >= count)
      return null;
    if (this.underWay?.id !== id) this.underWay = { id, hash: h, count, texts: new Map() };
    const { hash, texts } = this.underWay;
    if (count !== this.underWay.count || texts.has(index)) return null;
    texts.set(index, d);
    if (texts.size < count) return null;
    this.underWay = undefined;
    try {
      const binary = atob(Array.from({ length: count }, (_, at) => texts.get(at)).join(''));
      const bytes = Uint8Array.from(binary, (letter) => letter.charCodeAt(0));
      return { hash, value: JSON.parse(new TextDecoder().decode(bytes)) };
    } catch {
      return null;
    }
  }
}
