import { execFile } from 'node:child_process';
import { copyFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { showAsFavorites, trackOf } from '../../tests/app/songs';
import { songCalled } from '../../tests/world/catalogue';
import { soundFile } from '../../tests/world/media';
import { videoOf } from '../../tests/world/services/youtube-videos';
import { type Measure, middleOf, times } from './figure';
import { withMusicPage } from './opened';

export const downloads: Measure[] = [
  {
    figures: [
      {
        label: 'Saving a cached song as MP3, from the click until the dialog closes',
        against: 'ffmpeg alone on the same file',
        aim: { atMost: 1.2 },
      },
    ],
    take: () =>
      withMusicPage(async (page, { home }) => {
        const song = videoOf(songCalled('Undertow'));
        const cache = join(home, 'selvo', 'tracks');
        const copy = join(cache, `${song.id}.webm`);
        mkdirSync(cache, { recursive: true });
        copyFileSync(await soundFile(song.pitch, song.seconds, 'webm'), copy);
        await showAsFavorites(page, [trackOf(song)]);
        const pairs = await times(5, async () => {
          const begin = performance.now();
          await promisify(execFile)('ffmpeg', ['-y', '-i', copy, '-b:a', '320k', join(home, 'plain.mp3')]);
          const plain = performance.now() - begin;
          await page.locator('#view-favorites .btn-row-more').dispatchEvent('click');
          await page.locator('#download-modal.visible').waitFor();
          const ours = await page.locator('#download-modal').evaluate(timeDownload);
          await page.locator('#download-modal').waitFor({ state: 'hidden' });
          return { ours, plain };
        });
        return [middleOf(pairs)];
      }),
  },
];

function timeDownload(dialog: HTMLElement): Promise<number> {
  return new Promise((resolve) => {
    const begin = performance.now();
    new MutationObserver((_, observer) => {
      if (dialog.classList.contains('visible')) return;
      observer.disconnect();
      resolve(performance.now() - begin);
    }).observe(dialog, { attributeFilter: ['class'] });
    dialog.querySelector<HTMLElement>('#btn-confirm-download')?.click();
  });
}
