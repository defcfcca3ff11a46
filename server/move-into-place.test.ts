import { afterEach, expect, test, vi } from 'vitest';
import { moveIntoPlace, moveIntoPlaceSync } from './move-into-place';

const disk = vi.hoisted(() => ({ renameSync: vi.fn() }));
vi.mock('node:fs', async (original) => ({ ...(await original()), ...disk }));
afterEach(() => vi.restoreAllMocks());

const refusal = (code: string) => Object.assign(new Error(`${code}: rename`), { code });
const runOn = (platform: NodeJS.Platform) => vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);

test.each(['EPERM', 'EACCES', 'EBUSY'])(
  'a file that Windows refuses to move (%s) is moved once it is let go',
  async (code) => {
    runOn('win32');
    const move = vi
      .fn()
      .mockRejectedValueOnce(refusal(code))
      .mockRejectedValueOnce(refusal(code))
      .mockResolvedValue(undefined);
    await moveIntoPlace('song.part', 'song.mp3', move);
    expect(move.mock.calls).toEqual(Array(3).fill(['song.part', 'song.mp3']));

    disk.renameSync.mockImplementationOnce(() => {
      throw refusal(code);
    });
    moveIntoPlaceSync('list.tmp', 'list.json');
    expect(disk.renameSync).toHaveBeenLastCalledWith('list.tmp', 'list.json');
  },
);

test('one that is never let go fails in words', async () => {
  vi.spyOn(Date, 'now').mockReturnValueOnce(0).mockReturnValueOnce(0).mockReturnValue(60_000);
  const move = vi.fn().mockRejectedValue(refusal('EBUSY'));
  await expect(moveIntoPlace('a', 'b', move)).rejects.toThrow('another program holds the file open');
  expect(move).toHaveBeenCalledTimes(2);
});

test('nobody waits where waiting changes nothing', async () => {
  runOn('linux');
  const move = vi.fn().mockRejectedValue(refusal('EACCES'));
  await expect(moveIntoPlace('a', 'b', move)).rejects.toThrow('EACCES');
  expect(move).toHaveBeenCalledOnce();
});
