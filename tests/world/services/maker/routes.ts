import type { Ask, Reply } from '../../web';

/** `body` is the request's JSON, or empty. */
export type Route = (
  ask: Ask,
  body: Record<string, unknown>,
) => Reply | undefined | Promise<Reply | undefined>;

/** By method and path, as in "POST /api/account/login". A final `*` stands for the rest of a path. */
export type Routes = Record<string, Route>;

export const refuse = (status: number, error: string): Reply => ({ status, json: { error } });
