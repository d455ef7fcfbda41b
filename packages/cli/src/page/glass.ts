/** What the elements in view make of the picture behind them. */
export interface Glass {
  /** Where some of them filter it, in pixels of the page. */
  boxes: DOMRect[];
  /** How far away they take pixels from, in the same; infinite where that is not known. */
  reach: number;
  /** One more does so at a place that cannot be asked. */
  isAnywhere: boolean;
  /** Some blend with it. */
  isBlended: boolean;
}

/** Finds what changes with the picture behind it, at the present moment: frosted glass, and blended colours. */
export function createGlassFinder(): () => Glass {
  const elements = document.getElementsByTagName('*') as HTMLCollectionOf<HTMLElement>;
  const rules = [...document.querySelectorAll('style')].map(({ textContent }) => textContent).join();
  const isNamed =
    /backdrop-filter|mix-blend-mode/.test(rules) || document.querySelector('link[rel=stylesheet]') !== null;
  const read = (element: Element, part?: string) => {
    const { backdropFilter, mixBlendMode } = getComputedStyle(element, part);
    return { element, filters: backdropFilter !== 'none', blends: mixBlendMode !== 'normal' };
  };
  type Reading = ReturnType<typeof read>;
  const changes = ({ filters, blends }: Reading) => filters || blends;
  const isInView = ({ element }: Reading) =>
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  const parts = (isNamed ? [...elements] : [])
    .flatMap((element) => [read(element, '::before'), read(element, '::after')])
    .filter(changes);

  return () => {
    // A script may set one at any moment.
    const candidates = [...elements].filter(({ style }) => isNamed || style?.backdropFilter || style?.mixBlendMode);
    const whole = candidates.map((element) => read(element)).filter((one) => changes(one) && isInView(one));
    const partsInView = parts.filter(isInView);
    const filtering = whole.filter(({ filters }) => filters);
    return {
      boxes: filtering.map(({ element }) => element.getBoundingClientRect()),
      reach: Math.max(0, ...filtering.map(({ element }) => reachOf(element))),
      isAnywhere: partsInView.some(({ filters }) => filters),
      isBlended: [...whole, ...partsInView].some(({ blends }) => blends),
    };
  };
}

/** A blur reaches three times as far as its name says, and grows with its element. */
function reachOf(element: Element): number {
  const { backdropFilter } = getComputedStyle(element);
  const { width, height } = element.getBoundingClientRect();
  const { offsetWidth, offsetHeight } = element as HTMLElement; // missing in drawings
  const growth = Math.max(width / offsetWidth, height / offsetHeight);
  if (!Number.isFinite(growth) || /url|drop-shadow/.test(backdropFilter)) return Infinity;
  const blurs = [...backdropFilter.matchAll(/blur\(([\d.e-]+)px\)/g)];
  return 3 * growth * blurs.reduce((sum, [, radius]) => sum + Number(radius), 0);
}
