/** Finds the literals that can reach the translation, also by way of constants, tables and parameters. */

import type { CallExpression, Identifier, Node } from 'estree';
import { Program } from './program';

/** The functions that translate, and which of their arguments. */
const TRANSLATORS: Record<string, number[]> = {
  T: [0],
  Tf: [0],
  Tm: [0],
  Tn: [1, 2],
  translateIfKnown: [0],
  'I18N.text': [1],
};
const PASSES_ITEMS = /^(map|flatMap|forEach|filter|find|some)$/;
const GIVES_ITEM = /^(find|findLast|at|get|shift|pop)$/;
const GIVES_LIST = /^(filter|slice|toSorted|values)$/;
const FUNCTION = /Function/;

export interface CodeText {
  text: string;
  file: string;
}

export async function textsOfCode(files: string[]): Promise<CodeText[]> {
  const program = await Program.read(files);
  const flow = new Flow(program);
  const given = program.nodes.flatMap((node) => {
    if (node.type !== 'CallExpression') return [];
    const places = TRANSLATORS[nameOf(node.callee)];
    if (!Array.isArray(places)) return [];
    return node.arguments.filter(
      (text, place) => places.includes(place) && !isToldFromPlainText(program, text),
    );
  });
  return [...new Set(given.flatMap((node) => flow.valuesOf(node)))].flatMap((node) => {
    const text = textOf(node);
    return text === undefined ? [] : { text, file: program.fileOf(node) };
  });
}

/** After `typeof words === 'string'` only a message is translated, and that is found where it is made. */
function isToldFromPlainText(program: Program, text: Node): boolean {
  const choice = program.around(text, /^IfStatement$/);
  if (choice?.type !== 'IfStatement' || choice.test.type !== 'BinaryExpression') return false;
  const { left } = choice.test;
  return left.type === 'UnaryExpression' && nameOf(left.argument) === nameOf(text);
}

function nameOf(node: Node): string {
  if (node.type === 'MemberExpression') return `${nameOf(node.object)}.${nameOf(node.property)}`;
  if (node.type === 'Literal') return String(node.value);
  return node.type === 'Identifier' ? node.name : '';
}

function textOf(node: Node): string | undefined {
  if (node.type === 'Literal') return typeof node.value === 'string' ? node.value : undefined;
  if (node.type === 'TemplateLiteral' && !node.expressions.length) return node.quasis[0]?.value.cooked ?? '';
  if (node.type !== 'BinaryExpression') return undefined;
  const [left, right] = [textOf(node.left), textOf(node.right)];
  return left && right ? left + right : undefined;
}

/** Which literals, objects, lists and functions an expression can stand for. It knows no order of events. */
class Flow {
  readonly #known = new Map<Node, Node[]>();
  /** By function: its calls, and the lists of which it is given each item. */
  readonly #calls = new Map<Node, CallExpression[]>();
  readonly #lists = new Map<Node, Node[]>();
  /** What a function returns, or what is assigned to a variable. */
  readonly #given = new Map<Node, Node[]>();

  constructor(readonly program: Program) {
    const add = <Item>(map: Map<Node, Item[]>, key: Node | undefined, item: Item) =>
      key && map.set(key, [...(map.get(key) ?? []), item]);
    for (const node of program.nodes) {
      if (node.type === 'ReturnStatement' && node.argument)
        add(this.#given, program.around(node, FUNCTION), node.argument);
      if (node.type === 'ArrowFunctionExpression' && node.expression) add(this.#given, node, node.body);
      if (node.type === 'AssignmentExpression' && node.left.type === 'Identifier')
        add(this.#given, program.declarationOf(node.left), node.right);
    }
    for (const node of program.nodes) {
      if (node.type !== 'CallExpression') continue;
      for (const called of this.valuesOf(node.callee)) add(this.#calls, called, node);
      if (node.callee.type !== 'MemberExpression' || !PASSES_ITEMS.test(nameOf(node.callee.property)))
        continue;
      for (const called of this.valuesOf(node.arguments[0])) add(this.#lists, called, node.callee.object);
    }
    // What was worked out so far knew only some of the calls.
    this.#known.clear();
  }

  valuesOf(node: Node | null | undefined): Node[] {
    if (!node) return [];
    if (!this.#known.has(node)) {
      this.#known.set(node, []);
      this.#known.set(node, [...new Set(this.#follow(node))]);
    }
    return this.#known.get(node) ?? [];
  }

  #all(nodes: (Node | null | undefined)[] = []): Node[] {
    return nodes.flatMap((node) => this.valuesOf(node));
  }

  #follow(node: Node): Node[] {
    switch (node.type) {
      case 'ConditionalExpression':
        return this.#all([node.consequent, node.alternate]);
      case 'LogicalExpression':
        return this.#all([node.left, node.right]);
      case 'ChainExpression':
        return this.valuesOf(node.expression);
      case 'AwaitExpression':
        return this.valuesOf(node.argument);
      case 'SpreadElement':
        return this.#members(this.valuesOf(node.argument));
      case 'MemberExpression':
        return this.#members(this.valuesOf(node.object), node.computed ? undefined : nameOf(node.property));
      case 'CallExpression':
        return this.#resultsOf(node);
      case 'Identifier':
        return this.#heldBy(node);
      default:
        return [node];
    }
  }

  /** All of them, where no key is named. */
  #members(holders: Node[], key?: string): Node[] {
    const members: Node[] = [];
    // Grows by what is spread into them, which may be they themselves.
    const all = new Set(holders);
    for (const holder of all) {
      if (holder.type === 'ArrayExpression')
        members.push(...this.#all(key === undefined ? holder.elements : [holder.elements[Number(key)]]));
      for (const property of holder.type === 'ObjectExpression' ? holder.properties : []) {
        if (property.type === 'SpreadElement')
          for (const more of this.valuesOf(property.argument)) all.add(more);
        else if (key === undefined || nameOf(property.key) === key)
          members.push(...this.valuesOf(property.value));
      }
    }
    return members;
  }

  #resultsOf({ callee, arguments: [first] }: CallExpression): Node[] {
    const returnedBy = (node?: Node) => this.valuesOf(node).flatMap((one) => this.#all(this.#given.get(one)));
    if (nameOf(callee) === 'Object.values') return this.valuesOf(first);
    if (callee.type !== 'MemberExpression') return returnedBy(callee);
    const method = nameOf(callee.property);
    if (GIVES_ITEM.test(method)) return this.#members(this.valuesOf(callee.object));
    if (GIVES_LIST.test(method)) return this.valuesOf(callee.object);
    if (method === 'map') return [{ type: 'ArrayExpression', elements: returnedBy(first) } as Node];
    return returnedBy(callee);
  }

  #heldBy(use: Identifier): Node[] {
    const declared = this.program.declarationOf(use);
    return declared ? [...this.#boundTo(declared), ...this.#all(this.#given.get(declared))] : [];
  }

  #boundTo(pattern: Node): Node[] {
    const parent = this.program.parentOf(pattern);
    switch (parent?.type) {
      case 'VariableDeclarator': {
        const loop = parent.init ? undefined : this.program.around(parent, /Statement|Program/);
        return loop?.type === 'ForOfStatement' ? this.#itemsOf(loop.right) : this.valuesOf(parent.init);
      }
      case 'AssignmentPattern':
        return [...this.#boundTo(parent), ...this.valuesOf(parent.right)];
      case 'Property':
        return this.#members(this.#boundTo(this.program.parentOf(parent) ?? parent), nameOf(parent.key));
      case 'ArrayPattern':
        return this.#members(this.#boundTo(parent), String((parent.elements as Node[]).indexOf(pattern)));
      case 'FunctionDeclaration':
      case 'FunctionExpression':
      case 'ArrowFunctionExpression': {
        const place = (parent.params as Node[]).indexOf(pattern);
        return place < 0 ? [parent] : this.#passedTo(parent, place);
      }
      default:
        return [];
    }
  }

  #passedTo(called: Node, place: number): Node[] {
    const direct = this.#all(this.#calls.get(called)?.map((call) => call.arguments[place]));
    const lists = place === 0 ? (this.#lists.get(called) ?? []) : [];
    return [...direct, ...lists.flatMap((list) => this.#itemsOf(list))];
  }

  #itemsOf(list: Node): Node[] {
    if (list.type !== 'CallExpression' || nameOf(list.callee) !== 'Object.entries')
      return this.#members(this.valuesOf(list));
    const values = this.#members(this.valuesOf(list.arguments[0]));
    return values.map((value) => ({ type: 'ArrayExpression', elements: [null, value] }) as Node);
  }
}
