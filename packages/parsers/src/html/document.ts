/**
 * A parsed page with the small part of the DOM that composition code needs, in Node and in pages alike. Each element
 * knows where it stands in the text: authored files are changed there (`patchElement.ts`), and only pages that are
 * generated anyway are written with {@link HtmlDocument.toString}.
 */
import { is, selectAll, selectOne, type Options } from 'css-select';
import { defaultTreeAdapter, html, parse, parseFragment, serialize, serializeOuter, type Token } from 'parse5';
import type { DefaultTreeAdapterTypes, TreeAdapter, DefaultTreeAdapterMap } from 'parse5';

type Node =
  | DefaultTreeAdapterTypes.ChildNode
  | DefaultTreeAdapterTypes.Document
  | DefaultTreeAdapterTypes.DocumentFragment;
type ParentNode = DefaultTreeAdapterTypes.ParentNode;

export class HtmlElement implements DefaultTreeAdapterTypes.Element {
  readonly nodeName: string;
  readonly tagName: string;
  readonly namespaceURI: html.NS;
  attrs: Token.Attribute[];
  childNodes: DefaultTreeAdapterTypes.ChildNode[] = [];
  parentNode: ParentNode | null = null;
  /** Templates only: their children live here, not in `childNodes`. */
  content?: DefaultTreeAdapterTypes.DocumentFragment;
  sourceCodeLocation?: Token.ElementLocation | null;

  constructor(tagName: string, namespaceURI: html.NS, attrs: Token.Attribute[]) {
    this.nodeName = tagName;
    this.tagName = tagName;
    this.namespaceURI = namespaceURI;
    this.attrs = attrs;
  }

  /** The same as in the DOM, where `tagName` has capitals. */
  get localName(): string {
    return this.tagName;
  }

  get id(): string {
    return this.getAttribute('id') ?? '';
  }

  getAttribute(name: string): string | null {
    return this.attrs.find((attribute) => attribute.name === name)?.value ?? null;
  }

  hasAttribute(name: string): boolean {
    return this.attrs.some((attribute) => attribute.name === name);
  }

  setAttribute(name: string, value: string): void {
    const found = this.attrs.find((attribute) => attribute.name === name);
    if (found) found.value = value;
    else this.attrs.push({ name, value });
  }

  removeAttribute(name: string): void {
    this.attrs = this.attrs.filter((attribute) => attribute.name !== name);
  }

  get parentElement(): HtmlElement | null {
    return this.parentNode instanceof HtmlElement ? this.parentNode : null;
  }

  get children(): HtmlElement[] {
    return childrenOf(this).filter(isElement);
  }

  get textContent(): string {
    return textOf(this);
  }

  set textContent(text: string) {
    this.childNodes = [];
    if (text !== '') defaultTreeAdapter.insertText(this, text);
  }

  get outerHTML(): string {
    return serializeOuter(this, { treeAdapter });
  }

  get innerHTML(): string {
    return serialize(this, { treeAdapter });
  }

  matches(selector: string): boolean {
    return is(this, selector, SELECT);
  }

  querySelector(selector: string): HtmlElement | null {
    return selectOne(selector, childrenOf(this), SELECT) as HtmlElement | null;
  }

  querySelectorAll(selector: string): HtmlElement[] {
    return selectAll(selector, childrenOf(this), SELECT) as HtmlElement[];
  }

  append(...nodes: DefaultTreeAdapterTypes.ChildNode[]): void {
    for (const node of nodes) {
      defaultTreeAdapter.detachNode(node);
      defaultTreeAdapter.appendChild(this, node);
    }
  }

  prepend(node: DefaultTreeAdapterTypes.ChildNode): void {
    const first = this.childNodes[0];
    if (first) defaultTreeAdapter.insertBefore(this, node, first);
    else defaultTreeAdapter.appendChild(this, node);
  }

  before(node: DefaultTreeAdapterTypes.ChildNode): void {
    if (this.parentNode) defaultTreeAdapter.insertBefore(this.parentNode, node, this);
  }

  remove(): void {
    defaultTreeAdapter.detachNode(this);
  }

  /** With everything in it; the copy stands in no document. */
  clone(): HtmlElement {
    const copy = new HtmlElement(
      this.tagName,
      this.namespaceURI,
      this.attrs.map((attribute) => ({ ...attribute })),
    );
    copy.childNodes = this.childNodes.map((child) => cloneNode(child, copy));
    if (this.content) {
      const content = defaultTreeAdapter.createDocumentFragment();
      content.childNodes = this.content.childNodes.map((child) => cloneNode(child, content));
      copy.content = content;
    }
    return copy;
  }
}

function cloneNode(node: DefaultTreeAdapterTypes.ChildNode, parentNode: ParentNode): DefaultTreeAdapterTypes.ChildNode {
  const copy = isElement(node) ? node.clone() : { ...node };
  copy.parentNode = parentNode;
  return copy;
}

export class HtmlDocument {
  readonly tree: DefaultTreeAdapterTypes.Document;

  constructor(text: string) {
    this.tree = parse(text, { treeAdapter, sourceCodeLocationInfo: true });
  }

  /** The `html` element; parsing always makes one, and a head and a body in it. */
  get documentElement(): HtmlElement {
    return this.tree.childNodes.find(isElement)!;
  }

  get head(): HtmlElement {
    return this.documentElement.children.find((element) => element.tagName === 'head')!;
  }

  /** Null in a page of frames alone. */
  get body(): HtmlElement | null {
    return this.documentElement.children.find((element) => element.tagName === 'body') ?? null;
  }

  getElementById(id: string): HtmlElement | null {
    return findElement(this.documentElement, (element) => element.getAttribute('id') === id);
  }

  querySelector(selector: string): HtmlElement | null {
    return selectOne(selector, this.tree.childNodes, SELECT) as HtmlElement | null;
  }

  querySelectorAll(selector: string): HtmlElement[] {
    return selectAll(selector, this.tree.childNodes, SELECT) as HtmlElement[];
  }

  createElement(tagName: string, attributes: Record<string, string> = {}, text = ''): HtmlElement {
    const attrs = Object.entries(attributes).map(([name, value]) => ({ name, value }));
    const element = new HtmlElement(tagName, html.NS.HTML, attrs);
    element.textContent = text;
    return element;
  }

  toString(): string {
    return serialize(this.tree, { treeAdapter });
  }
}

/** Every element below `root`, those inside templates too, in source order. */
export function* elementsIn(root: ParentNode): Generator<HtmlElement> {
  for (const child of childrenOf(root)) {
    if (!isElement(child)) continue;
    yield child;
    yield* elementsIn(child);
  }
}

export function parseHtmlFragment(text: string): HtmlElement[] {
  return parseFragment(text, { treeAdapter }).childNodes.filter(isElement);
}

export type HtmlText = DefaultTreeAdapterTypes.TextNode;

export function isText(node: DefaultTreeAdapterTypes.ChildNode): node is HtmlText {
  return defaultTreeAdapter.isTextNode(node);
}

export function isElement(node: unknown): node is HtmlElement {
  return node instanceof HtmlElement;
}

function findElement(root: ParentNode, matches: (element: HtmlElement) => boolean): HtmlElement | null {
  for (const element of elementsIn(root)) if (matches(element)) return element;
  return null;
}

function childrenOf(node: ParentNode): DefaultTreeAdapterTypes.ChildNode[] {
  return node instanceof HtmlElement && node.content ? node.content.childNodes : node.childNodes;
}

function textOf(node: Node): string {
  if (defaultTreeAdapter.isTextNode(node)) return node.value;
  return 'childNodes' in node ? childrenOf(node).map(textOf).join('') : '';
}

const treeAdapter: TreeAdapter<DefaultTreeAdapterMap> = {
  ...defaultTreeAdapter,
  createElement: (tagName, namespaceURI, attrs) => new HtmlElement(tagName, namespaceURI, attrs),
};

const SELECT: Options<Node, HtmlElement> = {
  adapter: {
    isTag: isElement,
    getAttributeValue: (element, name) => element.getAttribute(name) ?? undefined,
    getChildren: (node) => ('childNodes' in node ? childrenOf(node) : []),
    getName: (element) => element.tagName,
    getParent: (element) => element.parentNode,
    getSiblings: (node) => ('parentNode' in node && node.parentNode ? childrenOf(node.parentNode) : [node]),
    getText: textOf,
    hasAttrib: (element, name) => element.hasAttribute(name),
    removeSubsets: (nodes) => nodes.filter((node) => !nodes.some((other) => other !== node && contains(other, node))),
  },
};

function contains(ancestor: Node, node: Node): boolean {
  for (let at: Node | null = node; at; at = 'parentNode' in at ? at.parentNode : null) if (at === ancestor) return true;
  return false;
}
