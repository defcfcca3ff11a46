import type { Reply } from '../handler';
import { origins } from './origins';
import { openRequest } from './request';

const PATIENCE_MS = 4000;

/**
 * Whether anybody outside can be reached. Any answer will do: a Wi-Fi that wants its login first can't give one in
 * the name of these hosts.
 */
export async function handleReachable(): Reply<'GET /api/reachable'> {
  const asked = [origins.youtube, origins.deezer].map(async (origin) => {
    const answer = await openRequest(new URL(origin), { method: 'HEAD', idleMs: PATIENCE_MS });
    answer.destroy();
  });
  const isReachable = await Promise.any(asked).then(
    () => true,
    () => false,
  );
  return { success: true, isReachable };
}
