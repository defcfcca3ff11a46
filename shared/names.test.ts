import { expect, test } from 'vitest';
import { channelOwner, leadArtist } from './names';

test.each([
  ['Nova', 'Nova'],
  ['Nova & Wren', 'Nova'],
  ['Nova, Wren & Kim', 'Nova'],
  ['Nova featuring Wren', 'Nova'],
  ['Feathers', 'Feathers'],
  ['Nova - Topic', 'Nova'],
  ['Osk, The Ferryman', 'Osk, The Ferryman'],
  ['Osk, The Ferryman ft. Wren', 'Osk, The Ferryman'],
  ['Nova, The Low Meridian & Kim', 'Nova'],
  ['', ''],
])('"%s" names "%s" first', (credit, lead) => {
  expect(leadArtist(credit)).toBe(lead);
});

test.each([
  ['Kestrel - Topic', 'Kestrel'],
  ['KestrelVEVO', 'Kestrel'],
  ['Kestrel Official', 'Kestrel'],
  ['Broken Records', 'Broken Records'],
  ['Official Kite', 'Official Kite'],
  ['VEVO', 'VEVO'],
])('the channel "%s" is named after "%s"', (channel, owner) => {
  expect(channelOwner(channel)).toBe(owner);
});
