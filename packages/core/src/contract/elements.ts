/** What composition code asks of an element: given by the page's own DOM and by `@vantora/parsers/html/document.ts`. */
export interface ElementView {
  readonly localName: string;
  readonly id: string;
  readonly parentElement: ElementView | null;
  getAttribute(name: string): string | null;
  hasAttribute(name: string): boolean;
}

export interface WritableElement extends ElementView {
  setAttribute(name: string, value: string): void;
  removeAttribute(name: string): void;
}

export interface DocumentView {
  getElementById(id: string): ElementView | null;
  querySelector(selector: string): ElementView | null;
  querySelectorAll(selector: string): Iterable<ElementView>;
}
