import type { Reply } from '../handler';
import { origins } from './origins';
import { openRequest, SilentConnection, sinceLastAnswer } from './request';

const PATIENCE_MS = 4000;
const LATELY_MS = 10_000;

export async function handleReachable(): Reply<'GET /api/reachable'> {
  return { success: true, isReachable: await isAnybodyThere(PATIENCE_MS) };
}

/**
 * Whether anybody outside can be reached. Any answer will do: a Wi-Fi that wants its login first can't give one in
 * the name of these hosts.
 */
export async function isAnybodyThere(patienceMs: number): Promise<boolean> {
  const asked = [origins.youtube, origins.deezer].map(async (origin) => {
    const answer = await openRequest(new URL(origin), { method: 'HEAD', idleMs: patienceMs });
    answer.destroy();
  });
  return await Promise.any(asked).then(
    () => true,
    // A slow line is silent for long too, but others have just had their answers over it.
    ({ errors }: AggregateError) =>
      errors.some((error) => error instanceof SilentConnection) && sinceLastAnswer() < LATELY_MS,
  );
}
