import { cardThumb } from '../../shell/covers/cover-sizes';
import { picture } from '../../shell/widgets/picture';
import { homeCard } from '../home/home-card';
import type { PageAlbum } from './album';
import { openAlbum } from './album-page';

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
      onClick: () => void openAlbum(album),
    }),
  );
  container?.replaceChildren(...cards);
}
