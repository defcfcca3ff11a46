/** A control can stand in several places of the page: each copy carries `data-control` with its name. */

type Control = 'play' | 'next' | 'previous' | 'shuffle' | 'repeat' | 'volume';

export function controls<Kind extends HTMLElement = HTMLElement>(name: Control): Kind[] {
  return [...document.querySelectorAll<Kind>(`[data-control="${name}"]`)];
}
