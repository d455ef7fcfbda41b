/**
 * A parsed page with the small part of the DOM that composition code needs, in Node and in pages alike. Each element
 * knows where it stands in the text: authored files are changed there (`patchElement.ts`), and only pages that are
 * generated anyway are written with {@link HtmlDocument.toString}.
 *
 * Any text is read in a time that grows with its length alone: it may come from anybody.
 */
import { compile, type Options } from 'css-select';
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
  /** Elements around it when it was read. */
  depth = 0;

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
    return createMatcher(selector, this)(this);
  }

  querySelector(selector: string): HtmlElement | null {
    return firstOf(shownIn(this), createMatcher(selector, this));
  }

  querySelectorAll(selector: string): HtmlElement[] {
    return [...shownIn(this)].filter(createMatcher(selector, this));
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

  before(...nodes: DefaultTreeAdapterTypes.ChildNode[]): void {
    if (!this.parentNode) return;
    for (const node of nodes) {
      defaultTreeAdapter.detachNode(node);
      defaultTreeAdapter.insertBefore(this.parentNode, node, this);
    }
  }

  remove(): void {
    defaultTreeAdapter.detachNode(this);
  }

  /** A copy of the element and all that is in it. It stands in no document. */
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

export interface HtmlDocumentOptions {
  /**
   * An attribute of what the page is about. Where only templates hold an element that carries it, selectors look into the
   * first of these as if its content stood in the page. All other templates are closed to them, as in a browser.
   */
  opensTemplateOf?: string;
}

export class HtmlDocument {
  readonly tree: DefaultTreeAdapterTypes.Document;
  /** The template that selectors look into. */
  readonly openTemplate: HtmlElement | null;

  constructor(text: string, { opensTemplateOf }: HtmlDocumentOptions = {}) {
    this.tree = parse(text, { treeAdapter, sourceCodeLocationInfo: true });
    this.openTemplate = opensTemplateOf === undefined ? null : templateOf(this.tree, opensTemplateOf);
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
    return firstOf(elementsIn(this.documentElement), (element) => element.getAttribute('id') === id);
  }

  querySelector(selector: string): HtmlElement | null {
    return firstOf(shownIn(this.tree, this.openTemplate), createMatcher(selector));
  }

  querySelectorAll(selector: string): HtmlElement[] {
    return [...shownIn(this.tree, this.openTemplate)].filter(createMatcher(selector));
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
export const elementsIn = (root: ParentNode): Generator<HtmlElement> => walk(root, () => true);

/** The elements that selectors find: none inside a template but the open one. */
const shownIn = (root: ParentNode, openTemplate: HtmlElement | null = null): Generator<HtmlElement> =>
  walk(root, (element) => element.tagName !== 'template' || element === openTemplate);

function* walk(root: ParentNode, isOpen: (element: HtmlElement) => boolean): Generator<HtmlElement> {
  for (const node of nodesIn(root, isOpen)) if (isElement(node)) yield node;
}

/** In source order, without recursion: a page may be nested deeper than calls can be. */
function* nodesIn(root: ParentNode, isOpen?: (element: HtmlElement) => boolean): Generator<Node> {
  const waiting = childrenOf(root).toReversed();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    if (!isElement(node) || isOpen?.(node) === false) continue;
    const children = childrenOf(node);
    for (let at = children.length - 1; at >= 0; at -= 1) waiting.push(children[at]!);
  }
}

function templateOf(tree: ParentNode, attribute: string): HtmlElement | null {
  const carriesIt = (element: HtmlElement) => element.hasAttribute(attribute);
  if (firstOf(shownIn(tree), carriesIt)) return null;
  const isTemplate = (element: HtmlElement) => element.tagName === 'template';
  return firstOf(shownIn(tree), (element) => isTemplate(element) && firstOf(elementsIn(element), carriesIt) !== null);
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

function firstOf(elements: Iterable<HtmlElement>, matches: (element: HtmlElement) => boolean): HtmlElement | null {
  for (const element of elements) if (matches(element)) return element;
  return null;
}

function childrenOf(node: ParentNode): DefaultTreeAdapterTypes.ChildNode[] {
  return node instanceof HtmlElement && node.content ? node.content.childNodes : node.childNodes;
}

function textOf(root: Node): string {
  if (defaultTreeAdapter.isTextNode(root)) return root.value;
  let text = '';
  if ('childNodes' in root)
    for (const node of nodesIn(root)) if (defaultTreeAdapter.isTextNode(node)) text += node.value;
  return text;
}

/** Browsers nest no deeper either: an element that lies further in stands beside the one it is written into. */
const DEEPEST = 512;
const templates = new WeakMap<ParentNode, HtmlElement>();

/** Where in the tree an element written into `parent` is put, and how many elements are around it there. */
function placeIn(parent: ParentNode): { place: ParentNode; depth: number } {
  let place = parent;
  for (;;) {
    const around = place instanceof HtmlElement ? place : templates.get(place);
    if (!around) return { place, depth: 0 };
    if (around.depth < DEEPEST || !around.parentNode) return { place, depth: around.depth + 1 };
    place = around.parentNode;
  }
}

const treeAdapter: TreeAdapter<DefaultTreeAdapterMap> = {
  ...defaultTreeAdapter,
  createElement: (tagName, namespaceURI, attrs) => new HtmlElement(tagName, namespaceURI, attrs),
  setTemplateContent(template, content) {
    defaultTreeAdapter.setTemplateContent(template, content);
    templates.set(content, template as HtmlElement);
  },
  appendChild(parent, child) {
    const { place, depth } = placeIn(parent);
    if (isElement(child)) child.depth = depth;
    defaultTreeAdapter.appendChild(place, child);
  },
  insertBefore(parent, child, next) {
    if (isElement(child)) child.depth = placeIn(parent).depth;
    defaultTreeAdapter.insertBefore(parent, child, next);
  },
};

/** A selector such as ".a div div div" takes steps that grow with a power of the depth; after these it is given up. */
const MOST_STEPS = 10_000_000;

/** Whether an element is what the selector means. Throws for a selector that cannot be read, or takes too long. */
function createMatcher(selector: string, scope?: HtmlElement): (element: HtmlElement) => boolean {
  let steps = 0;
  const count = (more: number) => {
    steps += more;
    if (steps > MOST_STEPS) throw new Error(`The selector "${selector.slice(0, 80)}" takes too long here.`);
  };
  const options: Options<Node, HtmlElement> & { relativeSelector: boolean } = {
    relativeSelector: false,
    adapter: {
      isTag: isElement,
      getAttributeValue: (element, name) => element.getAttribute(name) ?? undefined,
      getChildren: (node) => ('childNodes' in node ? childrenOf(node) : []),
      getName: (element) => element.tagName,
      getParent(element) {
        count(1);
        return element.parentNode;
      },
      getSiblings(node) {
        const siblings = 'parentNode' in node && node.parentNode ? childrenOf(node.parentNode) : [node];
        count(siblings.length);
        return siblings;
      },
      getText: textOf,
      hasAttrib: (element, name) => element.hasAttribute(name),
      removeSubsets: (nodes) => nodes,
    },
  };
  return compile<Node, HtmlElement>(selector, options, scope);
}
