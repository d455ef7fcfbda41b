/** The addresses in scripts, import maps and JSON. */
import { tokenizer, type AnyNode, type Program } from 'acorn';
import { full } from 'acorn-walk';
import type { WrittenAddress } from '@vantora/parsers/addresses/writtenAddress.ts';
import { parseScript, unlessTooDeep } from '../gsap/locateTweens.ts';
import { textLiteral } from '../gsap/writtenForms.ts';

export interface FoundAddress extends WrittenAddress {
  /** Any text may look like an address: it is one where the project has such a file. */
  isLoose?: boolean;
  /** Only the beginning of an address, to which a script adds the rest. */
  isBeginning?: boolean;
  /** It leads from the project's folder, and only where there is nothing from that of its file. */
  fromProject?: boolean;
}

/** Longer ones are pictures and the like, written out. */
const LONGEST_ADDRESS = 500;
/** Neither a sentence over several lines, nor markup, nor the name of a class or an element. */
const looksLikeAddress = (text: string) =>
  text.length <= LONGEST_ADDRESS && /[./]/.test(text) && !/[\n<>]|^[.#]?[\w-]+$/.test(text);

/** Modules are named from the file that asks for them, and with "./" where that lies beside them. */
const isAddress = (name: string) => /^(?:\.{0,2}\/|https?:)/.test(name);
const writeModule = (address: string) => textLiteral(isAddress(address) ? address : `./${address}`);

/** The addresses of modules that a script loads, and all texts in it that may be addresses. */
export function scriptAddresses(script: string): FoundAddress[] {
  const program = parseScript(script);
  // A script of thousands of calls on one another is too deep to be walked.
  return (program && unlessTooDeep(() => addressesIn(program))) ?? textsOf(script);
}

function addressesIn(program: Program): FoundAddress[] {
  const found = new Map<number, FoundAddress>();
  const add = (node: AnyNode | null | undefined, more: Partial<FoundAddress>) => {
    if (node?.type === 'Literal' && typeof node.value === 'string') {
      const { start, end, value: address } = node;
      found.set(start, { start, end, address, write: textLiteral, ...more });
    }
  };
  // What a text stands in is met after the text itself, and knows better what it means.
  full(program, (node) => {
    switch (node.type) {
      case 'Literal':
        add(node, { isLoose: true });
        break;
      case 'ImportDeclaration':
      case 'ExportAllDeclaration':
      case 'ExportNamedDeclaration':
      case 'ImportExpression':
        if (node.source?.type !== 'Literal') break;
        found.delete(node.source.start);
        if (isAddress(String(node.source.value))) add(node.source, { write: writeModule });
        break;
      case 'BinaryExpression':
        if (node.operator !== '+') break;
        add(node.left, { isLoose: true, isBeginning: true });
        found.delete(node.right.start);
        break;
      case 'TemplateLiteral': {
        const { start, end, value } = node.quasis[0]!;
        const isBeginning = node.quasis.length > 1;
        found.set(start, { start, end, address: value.cooked ?? '', write: writeTemplate, isLoose: true, isBeginning });
        break;
      }
      default:
    }
  });
  return inOrder(found.values());
}

const writeTemplate = (address: string) => address.replaceAll(/[\\`]|\$(?=\{)/g, String.raw`\$&`);

const inOrder = (found: Iterable<FoundAddress>) =>
  [...found]
    .filter(({ isLoose, address }) => !isLoose || looksLikeAddress(address))
    .toSorted((one, other) => one.start - other.start);

/** One with a mistake names its files all the same. */
function textsOf(script: string): FoundAddress[] {
  const found: FoundAddress[] = [];
  try {
    for (const token of tokenizer(script, { ecmaVersion: 'latest' })) {
      const { type, start, end, value } = token as typeof token & { value?: unknown };
      if (type.label === 'string')
        found.push({ start, end, address: String(value), write: textLiteral, isLoose: true });
    }
  } catch {
    // as far as it can be read
  }
  return inOrder(found);
}

/** Every text of a JSON file or of data in a page. */
export function jsonAddresses(json: string): FoundAddress[] {
  const found = [...json.matchAll(/"[^"\\]*(?:\\[^][^"\\]*)*"/g)].flatMap(({ 0: written, index: start }) => {
    if (written.length > LONGEST_ADDRESS) return [];
    try {
      const address = String(JSON.parse(written));
      return [{ start, end: start + written.length, address, write: textLiteral, isLoose: true }];
    } catch {
      return [];
    }
  });
  return inOrder(found);
}

/** What an import map names, and the addresses among its names. */
export function importMapAddresses(map: string): FoundAddress[] {
  return jsonAddresses(map)
    .filter(({ address }) => isAddress(address))
    .map((found) => ({ ...found, write: writeModule }));
}
