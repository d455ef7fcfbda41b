/**
 * The script that gives each composition of a compiled page its own variables and, where sub-compositions are mounted,
 * their scripts a view of the page that ends at their mount. It is text, since pages run it as it stands.
 */
export const PAGE_SCRIPT = String.raw`
window.__timelines = window.__timelines || {};
window.__vnaVariables = VARIABLES;
window.getVariables = () => ({ ...window.__vnaVariables });
`;

/**
 * `__vnaMount({ id, was, ids, values }, run)`: `id` is the mount's id in this page, `was` the one its script knows, `ids`
 * the element ids that had to change (old to new), `values` its variables.
 */
export const MOUNT_SCRIPT = String.raw`
window.__vnaMount = ({ id, was, ids, values }, run) => {
  const page = window.document;
  const root = page.querySelector('[data-composition-id="' + CSS.escape(id) + '"]');
  if (!root) return;
  const scope = root.parentElement;
  const text = (selector) => {
    let own = selector.replace(/(data-composition-id\s*[\^*$]?=\s*)(["']?)([^"'\]]*)\2/g, (whole, name, quote, value) =>
      value === was ? name + '"' + id + '"' : whole);
    own = own.replace(/(^|,)\s*(?:(?:html|:root)(?:\s*>\s*|\s+))?(?:body|html|:root)(?![\w-])/g, '$1[data-composition-id="' + CSS.escape(id) + '"]');
    for (const old in ids) own = own.replace(new RegExp('#' + old + '(?![\\w\\u0080-\\uFFFF-])', 'g'), '#' + CSS.escape(ids[old]));
    return own;
  };
  const all = (selector) => [...scope.querySelectorAll(text(selector))];
  const found = (target) => {
    if (typeof target === 'string') return all(target);
    return Array.isArray(target) ? target.flatMap((one) => (typeof one === 'string' ? all(one) : [one])) : target;
  };
  const over = (real, own) =>
    new Proxy({}, {
      get(_, name) {
        if (Object.hasOwn(own, name)) return own[name];
        const value = real[name];
        return typeof value === 'function' && !value.prototype ? value.bind(real) : value;
      },
      set(_, name, value) {
        if (!Object.hasOwn(own, name)) real[name] = value;
        else if (name === '__timelines') Object.assign(timelines, value);
        return true;
      },
      has: (_, name) => name in real,
    });

  // Alone, the scene is the page: what its styles say of that, its root has here.
  const document = over(page, {
    documentElement: root,
    body: root,
    querySelector: (selector) => scope.querySelector(text(selector)),
    querySelectorAll: (selector) => scope.querySelectorAll(text(selector)),
    getElementById: (name) => scope.querySelectorAll('#' + CSS.escape(Object.hasOwn(ids, name) ? ids[name] : name))[0] ?? null,
    getElementsByClassName: (names) => scope.getElementsByClassName(names),
    getElementsByTagName: (name) => scope.getElementsByTagName(name),
  });
  const registered = (name) => (name === was ? id : name);
  const timelines = new Proxy(window.__timelines, {
    get: (all, name) => all[registered(name)],
    set: (all, name, timeline) => ((all[registered(name)] = timeline), true),
    has: (all, name) => registered(name) in all,
  });
  // A way to follow and a shape to become are looked up when the tween begins, long after this script.
  const shape = (given) => {
    if (typeof given !== 'string' || !/^[#.]/.test(given)) return given;
    return all(given)[0] || given;
  };
  const settled = (options) => {
    const ways = ['motionPath', 'morphSVG'].filter((name) => options && options[name]);
    return ways.reduce((all, name) => {
      const way = all[name];
      const isPlain = typeof way === 'object' && !way.nodeType && !Array.isArray(way);
      const parts = isPlain ? ['path', 'align', 'shape'].filter((part) => part in way) : [];
      const own = isPlain ? { ...way, ...Object.fromEntries(parts.map((part) => [part, shape(way[part])])) } : shape(way);
      return { ...all, [name]: own };
    }, options);
  };
  const scoped = (animation) => {
    for (const method of ['to', 'from', 'fromTo', 'set', 'staggerTo', 'staggerFrom', 'killTweensOf']) {
      const usual = animation[method];
      if (usual) animation[method] = (targets, ...rest) => usual.call(animation, found(targets), ...rest.map(settled));
    }
    return animation;
  };
  const library = window.gsap;
  let gsap = library;
  if (library) {
    gsap = Object.create(library);
    for (const method of ['to', 'from', 'fromTo', 'set', 'killTweensOf', 'getTweensOf', 'getProperty', 'quickTo', 'quickSetter'])
      gsap[method] = (targets, ...rest) => library[method](found(targets), ...rest.map(settled));
    gsap.timeline = (options) => scoped(library.timeline(options));
    gsap.utils = Object.assign(Object.create(library.utils), {
      toArray: (targets, within, leave) => library.utils.toArray(within ? targets : found(targets), within, leave),
    });
  }
  const getVariables = () => ({ ...values });
  const own = {
    document,
    gsap,
    getVariables,
    __timelines: timelines,
    __vnaVariables: values,
    // Before its time the scene has no box yet.
    get innerWidth() { return root.offsetWidth || Number(root.dataset.width) || window.innerWidth; },
    get innerHeight() { return root.offsetHeight || Number(root.dataset.height) || window.innerHeight; },
  };
  const view = over(window, own);
  own.window = own.self = own.globalThis = view;
  if (!run) return own; // a module, which takes the names itself
  const guarded = () => {
    // What a scene wants of all its tweens is no concern of the next one's.
    const defaults = library && library.defaults ? library.defaults() : {};
    const usual = { ...defaults };
    try {
      run.call(view, view, document, gsap, timelines, values, getVariables);
    } catch (failure) {
      console.error('ERROR_PREFIX', was, failure);
    }
    for (const name in defaults) delete defaults[name];
    Object.assign(defaults, usual);
  };
  // Selectors inside other options are looked up by the library itself, in the context's scope.
  if (library && library.context) library.context(guarded, { querySelectorAll: (selector) => scope.querySelectorAll(text(selector)) });
  else guarded();
};
`;
