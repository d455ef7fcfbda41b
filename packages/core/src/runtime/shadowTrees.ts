/** The trees of web components, closed ones too. Browsers list neither their elements nor their animations with the page's. */
export function findShadowTrees(page: Document, found: (tree: ShadowRoot) => void): () => ReadonlySet<ShadowRoot> {
  const trees = new Set<ShadowRoot>();
  const add = (tree: ShadowRoot) => {
    if (trees.has(tree)) return;
    trees.add(tree);
    found(tree);
  };
  const { prototype } = (page.defaultView as Window & typeof globalThis).Element;
  const { attachShadow } = prototype;
  prototype.attachShadow = function (this: Element, options) {
    const tree = attachShadow.call(this, options);
    add(tree);
    return tree;
  };
  /** Those that are written in the page's own text. */
  const addWritten = (within: ParentNode) => {
    for (const { shadowRoot } of within.querySelectorAll('*')) {
      if (!shadowRoot) continue;
      add(shadowRoot);
      addWritten(shadowRoot);
    }
  };
  let isRead = false;

  return () => {
    if (!isRead && page.readyState !== 'loading') {
      isRead = true;
      addWritten(page);
    }
    return trees;
  };
}

/** The element of the page itself in which another one lies. */
export function hostOf(element: Element): Element {
  const tree = element.getRootNode();
  return tree instanceof ShadowRoot ? hostOf(tree.host) : element;
}
