/** Hears the page as a screen reader does: by the engine's accessibility tree, and without a mouse. */

import type { CDPSession, Page } from 'playwright-core';

interface Value {
  value?: unknown;
}

interface Node {
  nodeId: string;
  parentId?: string;
  role?: Value;
  name?: Value;
  description?: Value;
  properties?: { name: string; value: Value }[];
}

const STATES = ['checked', 'disabled', 'expanded', 'pressed', 'selected'];
const MOST_TABS = 150;

export class ScreenReader {
  private constructor(
    private readonly page: Page,
    private readonly engine: CDPSession,
  ) {}

  static async of(page: Page): Promise<ScreenReader> {
    const engine = await page.context().newCDPSession(page);
    await engine.send('Accessibility.enable');
    return new ScreenReader(page, engine);
  }

  /** What is said of the focused element: `button "Next"`, then its description and its states. */
  async focused(): Promise<string> {
    const { result } = await this.engine.send('Runtime.evaluate', { expression: 'document.activeElement' });
    const { objectId = '' } = result;
    const { nodes } = await this.engine.send('Accessibility.getPartialAXTree', {
      objectId,
      fetchRelatives: false,
    });
    return nodes[0] ? say(nodes[0]) : '';
  }

  /** Goes on with Tab until something fitting is said. */
  async tabTo(wanted: string, key: 'Tab' | 'Shift+Tab' = 'Tab'): Promise<string> {
    const heard: string[] = [];
    while (heard.length < MOST_TABS) {
      await this.page.keyboard.press(key);
      const words = await this.focused();
      if (words.includes(wanted)) return words;
      heard.push(words);
    }
    throw new Error(`"${wanted}" was never said, but:\n${heard.join('\n')}`);
  }

  /** All words in the parts of the page that have this role and name, in their order. */
  async read(role: string, name = ''): Promise<string> {
    const { nodes } = await this.engine.send('Accessibility.getFullAXTree');
    const inside = new Set<string>();
    const words: unknown[] = [];
    for (const node of nodes) {
      const isWanted = node.role?.value === role && (!name || node.name?.value === name);
      if (!isWanted && !inside.has(node.parentId ?? '')) continue;
      inside.add(node.nodeId);
      if (node.role?.value === 'StaticText') words.push(node.name?.value);
    }
    return words.join('\n');
  }
}

function say({ role, name, description, properties = [] }: Node): string {
  const states = properties
    .filter((property) => STATES.includes(property.name) && property.value.value !== false)
    .map((property) => `${property.name} ${property.value.value}`);
  return [`${role?.value} "${name?.value}"`, description?.value, ...states].filter(Boolean).join(', ');
}
