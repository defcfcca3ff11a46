import { expect, test } from 'vitest';
import { isServicePicture } from './service-pictures';

test.each([
  'https://i.ytimg.com/vi/abcdefghijk/hqdefault.jpg?sqp=-oaymwEj&rs=AOn4',
  'https://i3.ytimg.com/vi_webp/abcdefghijk/maxresdefault.webp',
  'https://i.ytimg.com/vi_lc/abcdefghijk/hqdefault_fr.jpg?sqp=-oaymwEj',
  'https://lh3.googleusercontent.com/aB-3_x=w544-h544-l90-rj',
  'https://yt3.ggpht.com/aB-3_x=w120-c-h120-k-c0x00ffffff-no-l90-rj',
  'https://yt3.ggpht.com/ytc/aB-3_x=s900-c-k-c0x00ffffff-no-rj',
  'https://is1-ssl.mzstatic.com/image/thumb/Music116/v4/a1/cover.jpg/600x600bb.jpg',
  'https://is1-ssl.mzstatic.com/image/thumb/Features/v4/a1/pr_source.png/1200x630wp-60.jpg',
  'https://i1.sndcdn.com/artworks-000-aB3-0-t500x500.jpg',
  'https://i1.sndcdn.com/avatars-000-aB3-large.jpg',
  'https://cdn-images.dzcdn.net/images/cover/a1b2/1000x1000-000000-80-0-0.jpg',
])('%s was drawn by its service', (address) => {
  expect(isServicePicture(address)).toBe(true);
});

test.each([
  ['a stranger', 'https://covers.example/a.jpg'],
  ['a stranger with a known name', 'https://i.ytimg.com.example/vi/abcdefghijk/hqdefault.jpg'],
  ['a stranger with a known path', 'https://covers.example/https://i.ytimg.com/vi/abcdefghijk/hqdefault.jpg'],
  ['a picture as it was uploaded', 'https://lh3.googleusercontent.com/aB-3_x=s0'],
  ['the same behind a size', 'https://lh3.googleusercontent.com/aB-3_x=w544-h544-d'],
  ['two sizes', 'https://lh3.googleusercontent.com/aB-3_x=s500-s16000'],
  ['SoundCloud’s upload', 'https://i1.sndcdn.com/artworks-000-aB3-0-original.jpg'],
  ['a size beyond any cover', 'https://is1-ssl.mzstatic.com/image/thumb/a/cover.jpg/10000x10000bb.jpg'],
  ['the same elsewhere', 'https://cdn-images.dzcdn.net/images/cover/a1b2/1000x10000-000000-80-0-0.jpg'],
  ['no encryption', 'http://i.ytimg.com/vi/abcdefghijk/hqdefault.jpg'],
])('%s is measured first', (_, address) => {
  expect(isServicePicture(address)).toBe(false);
});
