import { cardThumb } from '../../shell/covers/cover-sizes';
import { emit } from '../../shell/events';
import type { PageAlbum } from '../../shell/records';
import { picture } from '../../shell/widgets/picture';
import { homeCard } from '../home/home-card';

/** One card for each album. `subtitle` tells what stands under its title; empty parts are left out. */
export function renderAlbumCards<Shown extends PageAlbum>(
  container: HTMLElement | null,
  albums: readonly Shown[],
  subtitle: (album: Shown) => (string | number)[],
): void {
  const cards = albums.map((album) =>
    homeCard({
      cover: album.cover ? picture(cardThumb(album.cover)) : null,
      title: album.title ?? '',
      sub: subtitle(album).filter(Boolean).join(' · '),
      onClick: () => emit('plovik:open-album', album),
    }),
  );
  container?.replaceChildren(...cards);
}
