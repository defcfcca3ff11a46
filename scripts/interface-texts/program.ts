/** The page's code as syntax trees, with what is needed to follow a name to its declaration. */

import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { transform } from 'esbuild';
import type { Identifier, Node } from 'estree';
import { parseAst } from 'vitest/node';

export class Program {
  readonly nodes: Node[] = [];
  readonly #parents = new Map<Node, Node>();
  readonly #files = new Map<Node, string>();
  readonly #trees = new Map<string, Node>();
  /** By function, block or module: the names that it declares. */
  readonly #scopes = new Map<Node, Map<string, Identifier>>();

  static async read(files: string[]): Promise<Program> {
    const program = new Program();
    const codes = await Promise.all(
      files.map((file) => transform(readFileSync(file, 'utf8'), { loader: 'ts' })),
    );
    for (const [index, file] of files.entries()) {
      const tree = parseAst(codes[index]?.code ?? '') as Node;
      program.#trees.set(file, tree);
      program.#take(tree, file);
    }
    return program;
  }

  parentOf(node: Node): Node | undefined {
    return this.#parents.get(node);
  }

  fileOf(node: Node): string {
    return this.#files.get(node) ?? '';
  }

  around(node: Node, type: RegExp): Node | undefined {
    const parent = this.parentOf(node);
    return !parent || type.test(parent.type) ? parent : this.around(parent, type);
  }

  /** Follows imports, too. */
  declarationOf(use: Identifier): Identifier | undefined {
    for (let scope = this.parentOf(use); scope; scope = this.parentOf(scope)) {
      const declared = this.#scopes.get(scope)?.get(use.name);
      if (declared) return this.#behindImport(declared);
    }
    return undefined;
  }

  #behindImport(declared: Identifier): Identifier | undefined {
    const specifier = this.parentOf(declared);
    const statement = specifier && this.parentOf(specifier);
    if (specifier?.type !== 'ImportSpecifier' || statement?.type !== 'ImportDeclaration') return declared;
    const path = join(dirname(this.fileOf(declared)), String(statement.source.value));
    const tree = this.#trees.get(existsSync(`${path}.ts`) ? `${path}.ts` : join(path, 'index.ts'));
    const exported = tree && this.#scopes.get(tree)?.get((specifier.imported as Identifier).name);
    return exported && this.#behindImport(exported);
  }

  #take(node: Node, file: string): void {
    this.nodes.push(node);
    this.#files.set(node, file);
    const scope = node.type === 'Identifier' && this.#scopeDeclaring(node);
    if (scope) this.#scopes.set(scope, (this.#scopes.get(scope) ?? new Map()).set(node.name, node));
    for (const child of Object.values(node).flat()) {
      if (typeof child?.type !== 'string') continue;
      this.#parents.set(child, node);
      this.#take(child, file);
    }
  }

  #scopeDeclaring(node: Node): Node | undefined {
    const parent = this.parentOf(node);
    switch (parent?.type) {
      case 'ImportSpecifier':
        return this.around(parent, /^Program$/);
      case 'VariableDeclarator':
        return parent.id === node ? this.around(parent, /Block|^For|^Program$/) : undefined;
      case 'FunctionDeclaration':
      case 'FunctionExpression':
      case 'ArrowFunctionExpression':
        if ('id' in parent && parent.id === node) return this.around(parent, /Block|^Program$/);
        return parent.body === node ? undefined : parent;
      case 'Property':
        return parent.value === node ? this.#scopeDeclaring(parent) : undefined;
      case 'AssignmentPattern':
        return parent.left === node ? this.#scopeDeclaring(parent) : undefined;
      case 'ObjectPattern':
      case 'ArrayPattern':
        return this.#scopeDeclaring(parent);
      default:
        return undefined;
    }
  }
}
