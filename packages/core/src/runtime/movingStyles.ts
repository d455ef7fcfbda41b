import { type MovingFile, drawFrame, frameAfter, mayMove, openMovingFile } from './movingFile.ts';
import { tooLate } from './readiness.ts';

interface Shown {
  /** The property that holds the present frame. */
  name: string;
  file: MovingFile;
  canvas: HTMLCanvasElement;
  /** Frames that were shown, as addresses that a browser shows at once. */
  frames: string[];
  drawing: Promise<unknown>;
  /** Elements that show it, with the frame that they have. */
  users: Map<HTMLElement, number>;
}

/** A place in a style that names a picture. */
interface Place {
  style: CSSStyleDeclaration;
  property: string;
  address: string;
  written: string;
  users: () => Iterable<HTMLElement>;
}

const PROPERTIES = ['background-image', 'border-image-source', 'list-style-image', 'mask-image', 'content'];
const NAMED = /url\("((?:[^"\\]|\\.)*)"\)/g;
/** Those of a larger one are drawn anew each time: they would fill the memory. */
const MOST_PIXELS_KEPT = 60e6;

/**
 * Shows the animated pictures of styles at the film's time. Where a style names one, it is given a variable in its place, which
 * holds the frame of the moment.
 */
export function createMovingStyles(
  page: Document,
  clipStartOf: (element: Element) => number,
  trees: () => Iterable<Document | ShadowRoot>,
) {
  const files = new Map<string, { loading: Promise<Shown | undefined>; late: Promise<void> }>();
  const shown = new Set<Shown>();
  /** Sheets, with how many rules they had. */
  const read = new WeakMap<CSSStyleSheet, number>();
  let now = 0;

  const load = async (address: string): Promise<Shown | undefined> => {
    const file = await openMovingFile(address);
    if (!file) return undefined;
    const one: Shown = {
      name: `--vna-moving-${shown.size}`,
      file,
      canvas: Object.assign(page.createElement('canvas'), file.size),
      frames: [],
      drawing: Promise.resolve(),
      users: new Map([[page.documentElement, -1]]),
    };
    shown.add(one);
    return one;
  };

  const fileAt = (address: string) => {
    const known = files.get(address) ?? {
      loading: load(address).catch(() => undefined), // left to the browser
      late: tooLate(page),
    };
    files.set(address, known);
    return known;
  };

  const take = async ({ address, property, style, users, written }: Place) => {
    const moving = await fileAt(address).loading;
    if (!moving) return;
    for (const user of users()) if (!moving.users.has(user)) moving.users.set(user, -1);
    show(moving);
    await moving.drawing;
    const value = style.getPropertyValue(property).replace(written, `var(${moving.name})`);
    style.setProperty(property, value, style.getPropertyPriority(property));
  };

  const show = (one: Shown) => {
    for (const [user, had] of one.users) {
      const frame = frameAfter(one.file, now - clipStartOf(user));
      if (frame === had) continue;
      one.users.set(user, frame);
      const known = one.frames[frame];
      if (known) user.style.setProperty(one.name, known);
      else one.drawing = one.drawing.then(() => draw(one, user, frame));
    }
  };
  const draw = async (one: Shown, user: HTMLElement, frame: number) => {
    if (one.users.get(user) !== frame) return; // the film has gone on
    const { canvas, file, frames, name } = one;
    let picture = frames[frame];
    if (!picture) {
      await drawFrame(file, frame, canvas);
      picture = `url("${canvas.toDataURL()}")`;
      if (file.ends.length * canvas.width * canvas.height < MOST_PIXELS_KEPT) frames[frame] = picture;
    }
    if (one.users.get(user) === frame) user.style.setProperty(name, picture);
  };

  let taking: Promise<unknown> = Promise.resolve();
  return {
    /** Looks for new ones. */
    resolve() {
      const places = [...trees()].flatMap((tree) => [...placesIn(tree, read)]);
      if (places.length > 0)
        taking = Promise.all([
          taking,
          ...places.map((place) => Promise.race([take(place), fileAt(place.address).late])),
        ]);
    },
    seek(time: number) {
      now = time;
      for (const one of shown) show(one);
    },
    async settled() {
      await taking;
      await Promise.all([...shown].map(({ drawing }) => drawing));
    },
  };
}

function* placesIn(tree: Document | ShadowRoot, read: WeakMap<CSSStyleSheet, number>): Generator<Place> {
  for (const sheet of [...tree.styleSheets, ...tree.adoptedStyleSheets]) {
    const { length } = rulesIn(sheet);
    if (read.get(sheet) === length) continue;
    read.set(sheet, length);
    for (const rule of rulesOf(sheet)) {
      const users = () =>
        tree.querySelectorAll<HTMLElement>(rule.selectorText.replaceAll(/::?(?:before|after|marker)\b/g, ''));
      yield* placesOf(rule.style, sheet.href ?? tree.baseURI, users);
    }
  }
  for (const element of tree.querySelectorAll<HTMLElement>('[style*="url("]'))
    yield* placesOf(element.style, element.baseURI, () => [element]);
}

function* placesOf(style: CSSStyleDeclaration, base: string, users: Place['users']): Generator<Place> {
  for (const property of PROPERTIES) {
    for (const [written, name] of style.getPropertyValue(property).matchAll(NAMED)) {
      const address = new URL(name!, base).href;
      if (mayMove(address)) yield { style, property, address, written, users };
    }
  }
}

/** None of a sheet that came from another server. */
function rulesIn(group: CSSStyleSheet | CSSGroupingRule): ArrayLike<CSSRule> & Iterable<CSSRule> {
  try {
    return group.cssRules;
  } catch {
    return [];
  }
}

function* rulesOf(group: CSSStyleSheet | CSSGroupingRule): Generator<CSSStyleRule> {
  for (const rule of rulesIn(group)) {
    if (rule instanceof CSSStyleRule) yield rule;
    if (rule instanceof CSSImportRule && rule.styleSheet) yield* rulesOf(rule.styleSheet);
    else if ('cssRules' in rule) yield* rulesOf(rule as CSSGroupingRule);
  }
}
