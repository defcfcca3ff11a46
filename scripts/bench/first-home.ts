import { Application } from '../../tests/app/application';
import { world } from '../../tests/world/control';
import { type Measure, median, times } from './figure';

const SERVICE_MS = 100;
/** The chart, then its pictures. */
const ANSWERS_IN_A_ROW = 2;

export const firstHome: Measure[] = [
  {
    figures: [
      {
        label: 'A first home until its first covers',
        against: 'the answers that it has to wait for',
        aim: { atMost: 1.2 },
      },
    ],
    async take() {
      await world.trouble('*', { delay: SERVICE_MS });
      return [median(await times(5, untilFirstCover)) / (ANSWERS_IN_A_ROW * SERVICE_MS)];
    },
  },
];

/** Milliseconds from the moment at which a new listener's page is ready. */
async function untilFirstCover(): Promise<number> {
  const application = await Application.launch();
  try {
    await application.page.addInitScript(() => {
      const loaded = ({ target }: Event) => {
        if (target instanceof Element && target.matches('.home img'))
          performance.measure('cover', 'plovik:ready');
      };
      document.addEventListener('load', loaded, true);
    });
    const page = await application.openMusic();
    const time = await page.waitForFunction(() => performance.getEntriesByName('cover')[0]?.duration);
    return Number(await time.jsonValue());
  } finally {
    await application.close();
  }
}
