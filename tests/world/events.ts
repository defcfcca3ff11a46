import type { Asked, Trouble } from './control';

interface Plan {
  target: string;
  trouble: Trouble;
  left: number;
}

/** What was asked of the services, and what is to go wrong with them. */
export class Events {
  private asked: Asked[] = [];
  private plans: Plan[] = [];
  private waiting = new Set<() => void>();

  trouble(target: string, trouble: Trouble): void {
    this.plans.unshift({ target, trouble, left: trouble.times ?? Number.POSITIVE_INFINITY });
  }

  calm(target?: string): void {
    this.plans = this.plans.filter((plan) => target !== undefined && plan.target !== target);
  }

  /** The trouble planned for a request; taking it counts it. */
  takeTrouble(asked: Asked): Trouble | undefined {
    const plan = this.plans.find(
      ({ target, trouble: { about }, left }) =>
        left > 0 &&
        isFor(target, asked) &&
        (!about || asked.path.includes(about) || asked.body.includes(about)),
    );
    if (plan) plan.left -= 1;
    return plan?.trouble;
  }

  record(asked: Asked): void {
    this.asked.push(asked);
    this.tell();
  }

  ended(asked: Asked, end: Asked['end']): void {
    asked.end ??= end;
    this.tell();
  }

  askedOf(target: string): Asked[] {
    return this.asked.filter((asked) => isFor(target, asked));
  }

  async untilAsked(target: string, count = 1, ended = false): Promise<Asked[]> {
    for (;;) {
      const found = this.askedOf(target);
      if ((ended ? found.filter((asked) => asked.end) : found).length >= count) return found;
      await new Promise<void>((resolve) => this.waiting.add(resolve));
    }
  }

  reset(): void {
    this.asked = [];
    this.plans = [];
  }

  private tell(): void {
    const waiting = [...this.waiting];
    this.waiting.clear();
    for (const wake of waiting) wake();
  }
}

function isFor(target: string, { host, path }: Asked): boolean {
  const slash = target.indexOf('/');
  const wanted = slash < 0 ? target : target.slice(0, slash);
  const isHost = wanted === '*' || host === wanted || host.endsWith(`.${wanted}`);
  return isHost && (slash < 0 || path.startsWith(target.slice(slash)));
}
