import { readdirSync, readFileSync } from 'node:fs';
import { type DefaultTreeAdapterMap, parse } from 'parse5';
import { expect, test } from 'vitest';
import { joinMarkup } from '../../scripts/build';
import { SETTINGS } from '../../shared/storage/settings';
import { tableOfElements } from './elements';

type Node = DefaultTreeAdapterMap['node'];
type Element = DefaultTreeAdapterMap['element'];

function elementsIn(node: Node): Element[] {
  const children = 'childNodes' in node ? node.childNodes.flatMap(elementsIn) : [];
  return 'attrs' in node ? [node, ...children] : children;
}

const attribute = (element: Element, name: string) => element.attrs.find((attr) => attr.name === name)?.value;

const markup = elementsIn(parse(await joinMarkup('pages/music/index.html')));
const ids = markup.flatMap((element) => attribute(element, 'id') ?? []);
const tags = new Map(markup.map((element) => [attribute(element, 'id'), element.tagName]));

const sources = readdirSync('page', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && !file.endsWith('elements.ts'))
  .map((file) => ({ file, code: readFileSync(`page/${file}`, 'utf8') }));

const DRAWN_BY_CODE = ['btn-retry-vibe', 'profile-menu'];

test('the music page has every element of the table, with the tag that the table tells', () => {
  const wrong = tableOfElements().filter(({ id, tag }) => {
    const found = tags.get(id);
    return !found || (tag !== 'element' && tag !== found);
  });
  expect(wrong).toEqual([]);
});

test('the table holds what several files use', () => {
  const uses = sources.map(({ code }) => {
    const found = code.match(/\bel\.\w+|\{[^{}]+\} = el;/g) ?? [];
    return new Set(found.flatMap((use) => use.split(/\W+/)));
  });
  const isShared = (name: string) => uses.filter((used) => used.has(name)).length > 1;
  expect(tableOfElements().filter(({ name }) => !isShared(name))).toEqual([]);
});

test('no id stands twice, and no markup carries code', () => {
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([]);
  expect(markup.flatMap(({ attrs }) => attrs).filter(({ name }) => name.startsWith('on'))).toEqual([]);
});

test('every control of the markup that names a setting names one', () => {
  const names = markup.flatMap((element) => [
    attribute(element, 'data-setting') ?? [],
    attribute(element, 'data-reset') ?? [],
  ]);
  expect(names.flat().filter((name) => !Object.hasOwn(SETTINGS, name))).toEqual([]);
});

test('whoever asks for an element by its id gets one', () => {
  const missing = sources.flatMap(({ file, code }) => {
    const asked = code.matchAll(/\bbyId\('([\w-]+)'(?:, '(\w+)')?\)/g);
    return [...asked]
      .filter(
        ([, id, tag]) =>
          !DRAWN_BY_CODE.includes(id ?? '') && (!tags.has(id) || (tag && tags.get(id) !== tag)),
      )
      .map(([, id]) => `${file}: ${id}`);
  });
  expect(missing).toEqual([]);
});
