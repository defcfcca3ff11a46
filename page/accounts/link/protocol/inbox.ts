/** What arrives by events, for one reader who awaits it piece by piece. */
export class Inbox<Item> {
  private readonly items: Item[] = [];
  private wake = () => {};

  constructor(private readonly ended: AbortSignal) {
    ended.addEventListener('abort', () => this.wake());
  }

  put(item: Item): void {
    this.items.push(item);
    this.wake();
  }

  /** What came before the end is still handed out; then it fails with the end's reason. */
  async next(): Promise<Item> {
    for (;;) {
      const item = this.items.shift();
      if (item) return item;
      this.ended.throwIfAborted();
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }

  takeAll(): Item[] {
    return this.items.splice(0);
  }
}
