import { type DefaultTreeAdapterMap, parse } from 'parse5';

type Node = DefaultTreeAdapterMap['node'];

const UNREAD = new Set(['head', 'script', 'style', 'textarea', 'code', 'pre', 'kbd', 'svg']);
const READ_ATTRIBUTES = ['title', 'placeholder', 'aria-label'];

/** Every run of text and every attribute of a page that the translation takes up. */
export function textsOfMarkup(markup: string): string[] {
  return textsIn(parse(markup));
}

function textsIn(node: Node): string[] {
  if ('value' in node) return [node.value];
  if (!('childNodes' in node)) return [];
  if (!('attrs' in node)) return node.childNodes.flatMap(textsIn);
  const attributes = new Map(node.attrs.map(({ name, value }) => [name, value]));
  if (UNREAD.has(node.tagName) || attributes.has('data-no-i18n') || attributes.get('translate') === 'no')
    return [];
  const read = [...READ_ATTRIBUTES, ...(attributes.get('data-i18n-attr')?.split(/[\s,]+/) ?? [])];
  const children = 'content' in node ? node.content.childNodes : node.childNodes;
  return [...read.flatMap((name) => attributes.get(name) ?? []), ...children.flatMap(textsIn)];
}
