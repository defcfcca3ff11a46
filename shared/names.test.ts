import { expect, test } from 'vitest';
import { leadArtist } from './names';

test.each([
  ['Nova', 'Nova'],
  ['Nova & Wren', 'Nova'],
  ['Nova, Wren & Kim', 'Nova'],
  ['Nova featuring Wren', 'Nova'],
  ['Feathers', 'Feathers'],
  ['Osk, The Ferryman', 'Osk, The Ferryman'],
  ['Osk, The Ferryman ft. Wren', 'Osk, The Ferryman'],
  ['Nova, The Low Meridian & Kim', 'Nova'],
  ['', ''],
])('"%s" names "%s" first', (credit, lead) => {
  expect(leadArtist(credit)).toBe(lead);
});
