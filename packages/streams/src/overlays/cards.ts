/*
 * Turns a clip's caption, accent and source into the CSS, HTML and animation script of an overlay
 * card. The headline cards supply only a look, and one shared builder splits the caption, sizes it
 * and adds the tag; the basic card builds its page by itself. The scripts are strings of GSAP
 * calls on a timeline named intro, which the page declares before it runs them. That timeline is
 * also played backwards when the card leaves, so no card here has an exit of its own.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { esc, fitSize, lastPhrase } from './captionText.ts';
import type { FontFile, OverlayPage } from './compositionFile.ts';

interface CardRequest {
  /** In capitals. */
  caption: string;
  /** The channel's address, for the tag. */
  source?: string | undefined;
  /** As it is spoken of in the caption. */
  channel?: string | undefined;
  /**
   * The A cards leave it out and draw in their fixed cyan, the one colour they list.
   */
  accent: string;
  /** Height of the camera's picture; 0 without one. */
  camH: number;
}

export interface CardMember {
  /**
   * Needs at least one colour, as the choice is made by taking the first or an index modulo the
   * length.
   */
  accents: readonly string[];
  fonts?: readonly FontFile[];
  /**
   * The page plays just this much of the intro timeline, in and out, so a tween that ends later
   * would be cut off.
   */
  intro: Seconds;
  build: (request: CardRequest) => Pick<OverlayPage, 'body' | 'css' | 'script'>;
}

/**
 * Taken in turn by clip index: with five colours, clip 5 gets the first one again.
 */
export const accents = ['#FFD166', '#2DE2E6', '#FF7AB8', '#3DDC97', '#B9A3FF'];
const dark = '#0A0A0F';
const paper = '#F7F3EA';
const inkOnPaper = '#17140F';

export const anton: FontFile = { family: 'Anton', weight: 400, file: 'anton.woff2' };
const mono: FontFile = { family: 'JetBrains Mono', weight: 700, file: 'jetbrains-mono.woff2' };
/** Ships with the program, so its page needs no file. */
const condensed = `font-family: "Archivo", sans-serif; font-stretch: 68%; font-weight: 820;`;
const monoText = `font-family: "Red Hat Mono", monospace; font-weight: 700;`;

/**
 * The height is halved to centre the box on its line: a camH of 600 puts the top at 600 - 200 =
 * 400, and no camera at 1420 - 200 = 1220.
 */
const box = { width: 960, height: 400, left: 60 };

/** Around the seam of camera and game; low where the picture stands alone. */
export const placeCss = (camH: number): string =>
  `.place { position: absolute; left: ${box.left}px; width: ${box.width}px; top: ${(camH || 1420) - box.height / 2}px; height: ${box.height}px;
    display: flex; flex-direction: column; justify-content: center; align-items: flex-start; box-sizing: border-box; }`;

/**
 * What one headline card adds to the shared builder. The size is calculated from the numbers in
 * text and not measured in a browser, so they have to agree with the padding, font and line height
 * in css.
 */
interface Look {
  /**
   * Stands after the shared .caption rule, so it wins where both set the same property.
   */
  css: string;
  /** Where the text stands, and how wide its letters are. */
  text: { max: number; width: number; height: number; lineHeight: number; glyph: number };
  script: string;
}

/** A card whose headline ends on a marked phrase, with a tag below it. */
function headline(look: (request: CardRequest) => Look) {
  // The look is asked for anew on each request, because its colours may depend on that request's
  // accent.
  return (request: CardRequest) => {
    const { caption, camH, source } = request;
    const { css, script, text } = look(request);
    // The size below is fitted to the whole caption, while the markup shows it in three parts.
    // "WHAT A SAVE!" has three words, so the mark takes two: lead "WHAT", mark "A SAVE", tail "!".
    // A single word leaves the lead empty.
    const { lead, mark, tail } = lastPhrase(caption);
    // A missing and an empty source both give no tag, rather than an empty coloured bar.
    const tag = source ? `<div class="tag">${esc(source)}</div>` : '';
    return {
      css: `${placeCss(camH)}
      .caption { font-size: ${fitSize(caption, text)}px; line-height: ${text.lineHeight}; text-wrap: balance; }
      ${css}`,
      body: `<div class="place"><div class="card"><div class="caption"><span class="lead">${esc(lead)}</span> <span class="mark">${esc(mark)}</span><span class="tail">${esc(tail)}</span></div></div>${tag}</div>`,
      script,
    };
  };
}

/**
 * Both ends are an inset() of four percentages, in the order top, right, bottom, left, so GSAP can
 * move from number to number. A start value in another form would not blend like this.
 */
const wipe = (seconds: number, from: string) =>
  `intro.fromTo(".card", { clipPath: "${from}" }, { clipPath: "inset(0% 0% 0% 0%)", duration: ${seconds}, ease: "power3.out" }, 0);`;
/**
 * Takes 0.3 seconds from the given start. In the headline cards it is the last tween to end and so
 * sets their intro: A2 starts it at 0.45 and lists 0.75.
 */
const tagRises = (at: number) =>
  `intro.fromTo(".tag", { opacity: 0, y: 24 }, { opacity: 1, y: 0, duration: 0.3, ease: "power2.out" }, ${at});`;
const fromLeft = 'inset(0% 100% 0% 0%)';
/**
 * Half cut off above and half below leaves a line of no height, from which the card opens both
 * ways.
 */
const fromMiddle = 'inset(50% 0% 50% 0%)';

const cyan = '#22E4FF';
/**
 * The box of 960 less 50 of padding on each side leaves 860, so a width of 840 keeps 20 in hand
 * for letters wider than the average.
 */
const antonText = { max: 124, width: 840, height: 262, lineHeight: 1.12, glyph: 0.47 };
/**
 * The tag's left padding of 50 equals the card's, so both texts start on the same edge.
 */
const antonCss = `.card { background: ${dark}; padding: 26px 50px 30px; max-width: 100%; box-sizing: border-box; }
  .caption { font-family: "Anton", Impact, sans-serif; color: #fff; letter-spacing: 0.01em; }
  .mark, .tail { color: ${cyan}; }
  .tag { font-family: "JetBrains Mono", monospace; font-weight: 700; font-size: 28px; line-height: 1; color: ${cyan}; background: ${dark}; padding: 12px 20px 14px 50px; }`;

/**
 * Here the padding of 44 on each side leaves 872 for the 850 asked for. B2 and C2 copy these
 * numbers with a taller line, which has to match the line height in their css.
 */
const archivoText = { max: 116, width: 850, height: 256, lineHeight: 1.04, glyph: 0.5 };
/**
 * A gradient from one colour to the same colour is a flat fill that can be given a size and a
 * place, which a plain background colour cannot. Here it covers 34% of the mark's height, near the
 * bottom, like a marker's stroke behind the words.
 */
const paperCss = (
  accent: string,
) => `.card { background: ${paper}; border-radius: 10px; padding: 30px 44px 32px; max-width: 100%; box-sizing: border-box; }
  .caption { ${condensed} color: ${inkOnPaper}; letter-spacing: -0.005em; }
  .mark { background: linear-gradient(${accent} 0 0) 0 88% / 100% 34% no-repeat; }
  .tag { ${monoText} font-size: 27px; line-height: 1; color: ${paper}; background: ${inkOnPaper}; border-radius: 10px; padding: 13px 20px 14px; margin-top: 10px; }`;
/**
 * The tag swaps the card's two colours. There is no rule for the mark, so the last phrase looks
 * like the rest unless a card adds one, as C2 does.
 */
const colourCss = (
  accent: string,
) => `.card { background: ${accent}; padding: 28px 46px 32px; max-width: 100%; box-sizing: border-box; }
  .caption { ${condensed} color: ${dark}; }
  .tag { ${monoText} font-size: 27px; line-height: 1; color: ${accent}; background: ${dark}; padding: 12px 20px 14px; margin-left: 46px; }`;

/** The cards that are headlines. */
export const headlineCards: Record<string, CardMember> = {
  A1: {
    accents: [cyan],
    fonts: [anton, mono],
    intro: 0.85,
    build: headline(() => ({
      css: antonCss,
      text: antonText,
      script: `${wipe(0.5, fromLeft)}
      intro.fromTo(".caption", { x: -50, opacity: 0 }, { x: 0, opacity: 1, duration: 0.5, ease: "power3.out" }, 0.12);
      ${tagRises(0.55)}`,
    })),
  },
  A2: {
    accents: [cyan],
    fonts: [anton, mono],
    intro: 0.75,
    build: headline(() => ({
      css: `${antonCss}
      .mark, .tail { color: #fff; }
      .mark { background: linear-gradient(${cyan} 0 0) 0 100% / var(--drawn, 100%) 10px no-repeat; padding-bottom: 4px; }
      .tag { padding-left: 20px; margin-left: 50px; }`,
      text: antonText,
      script: `${wipe(0.35, fromMiddle)}
      intro.fromTo(".mark", { "--drawn": "0%" }, { "--drawn": "100%", duration: 0.35, ease: "power2.inOut" }, 0.3);
      ${tagRises(0.45)}`,
    })),
  },
  A3: {
    accents: [cyan],
    fonts: [anton, mono],
    intro: 0.6,
    build: headline(() => ({
      css: antonCss,
      text: antonText,
      script: `${wipe(0.4, 'inset(100% 0% 0% 0%)')}
      ${tagRises(0.3)}`,
    })),
  },
  B1: {
    accents,
    intro: 0.6,
    build: headline(({ accent }) => ({
      css: paperCss(accent),
      text: archivoText,
      script: `intro.fromTo(".card", { y: 46, opacity: 0 }, { y: 0, opacity: 1, duration: 0.4, ease: "power3.out" }, 0);
      ${tagRises(0.3)}`,
    })),
  },
  B2: {
    accents,
    intro: 0.7,
    build: headline(({ accent }) => ({
      css: `${paperCss(accent)}
      .card { background: none; padding: 0; }
      .caption { display: inline; background: ${paper}; padding: 0.06em 0.22em 0.1em; box-decoration-break: clone; -webkit-box-decoration-break: clone; line-height: 1.22; }
      .mark { background: ${accent}; box-shadow: 0 0 0 0.06em ${accent}; }`,
      text: { ...archivoText, lineHeight: 1.22, width: 870 },
      script: `${wipe(0.45, fromLeft)}
      intro.fromTo(".mark", { opacity: 0.15 }, { opacity: 1, duration: 0.25 }, 0.35);
      ${tagRises(0.4)}`,
    })),
  },
  B3: {
    accents,
    intro: 0.6,
    build: headline(({ accent }) => ({
      css: paperCss(accent),
      text: archivoText,
      script: `${wipe(0.4, 'inset(100% 0% 0% 0%)')}
      ${tagRises(0.3)}`,
    })),
  },
  C1: {
    accents,
    intro: 0.6,
    build: headline(({ accent }) => ({
      css: colourCss(accent),
      text: archivoText,
      script: `${wipe(0.4, fromLeft)}
      intro.fromTo(".caption", { opacity: 0 }, { opacity: 1, duration: 0.25 }, 0.22);
      ${tagRises(0.3)}`,
    })),
  },
  C2: {
    accents,
    intro: 0.7,
    build: headline(({ accent }) => ({
      css: `${colourCss(accent)}
      .card { background: none; padding: 0; }
      .caption { line-height: 1.26; }
      .lead, .mark { box-decoration-break: clone; -webkit-box-decoration-break: clone; padding: 0.08em 0.2em 0.12em; }
      .lead { color: #fff; background: ${dark}; } .lead:not(:empty)::after { content: "\\A"; white-space: pre; }
      .mark { background: ${accent}; } .mark:has(+ .tail:not(:empty)) { padding-right: 0; }
      .tail:not(:empty) { background: ${accent}; padding: 0.08em 0.2em 0.12em 0; }
      .tag { margin-left: 0; margin-top: 6px; }`,
      text: { ...archivoText, lineHeight: 1.26, width: 850 },
      script: `${wipe(0.45, fromLeft)}
      ${tagRises(0.4)}`,
    })),
  },
  C3: {
    accents,
    intro: 0.6,
    build: headline(({ accent }) => ({
      css: colourCss(accent),
      text: archivoText,
      script: `${wipe(0.4, 'inset(100% 0% 0% 0%)')}
      ${tagRises(0.3)}`,
    })),
  },
};

/** Nothing but the words and where they come from. */
export const basicCard: CardMember = {
  accents: ['#FFD166'],
  fonts: [anton],
  intro: 0.4,
  // Placed by its own top edge and growing downwards: a camH of 600 puts it at 480, no camera at
  // 1300. The glyph of 0.62 reckons with wider letters than the 0.47 of the A cards in the same
  // font, so long captions shrink sooner.
  build: ({ accent, camH, caption, source }) => ({
    css: `.card { position: absolute; left: 60px; width: 960px; top: ${camH ? camH - 120 : 1300}px; box-sizing: border-box; background: ${dark}; border-radius: 24px; padding: 32px 50px 36px; }
    .caption { font-family: "Anton", Impact, sans-serif; color: #fff; font-size: ${fitSize(caption, { max: 64, width: 860, height: 150, lineHeight: 1.1, glyph: 0.62 })}px; line-height: 1.1; }
    .tag { ${monoText} font-size: 30px; color: ${accent}; margin-top: 14px; }`,
    body: `<div class="card"><div class="caption">${esc(caption)}</div>${source ? `<div class="tag">${esc(source)}</div>` : ''}</div>`,
    script: `intro.fromTo(".card", { y: 40, opacity: 0 }, { y: 0, opacity: 1, duration: 0.4, ease: "power2.out" }, 0);`,
  }),
};
