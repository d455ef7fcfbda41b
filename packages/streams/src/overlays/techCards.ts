/*
 * Builds the overlay cards D1 to D6, each with markup, styles and script of its own. A build fits
 * the caption to a size, takes its position from the shared place rule and returns strings that
 * the page builder joins into one composition. Entrances go on the intro timeline, which is run
 * backwards at the end, while D1, D2 and D4 also put loops on the main timeline. The numbers for
 * fitting, the CSS and the script times describe one layout, so they have to change together.
 */
import { accents, type CardMember, placeCss } from './cards.ts';
import { esc, fitSize, namedCaption } from './captionText.ts';
import { loopScript } from './compositionFile.ts';

/**
 * Written with six digits so that a card can add two for opacity, as D4 does with f2 and D5 with
 * d9. D1 does the same to the accent, which therefore has to be a six-digit hex colour too.
 */
const ground = '#0B0D12';
/**
 * Letters at this stretch are reckoned at 0.76 to 0.79 of the font's size, against 0.45 to 0.47
 * for the condensed style. A card that changes from one to the other needs another glyph value, or
 * its text is sized wrongly.
 */
const wide = `font-family: "Archivo", sans-serif; font-stretch: 112%; font-weight: 760;`;
const condensed = `font-family: "Archivo", sans-serif; font-stretch: 62%; font-weight: 840;`;
const monoText = `font-family: "Red Hat Mono", monospace; font-weight: 700;`;
/**
 * With a period of 1 it fits five times into the five seconds of a card, which gives a repeat of
 * 4. The tween fills half the period and the loop is stretched to the whole of it; steps(1) makes
 * the change a jump and not a fade. D1 and D4 share it, so both need an element of class dot.
 */
const blink = loopScript({
  period: 1,
  build: 'loop.fromTo(".dot", { opacity: 1 }, { opacity: 0.2, duration: 0.5, ease: "steps(1)" }, 0);',
});

/** What a sentence ends on, as a drawn sign. */
const endMark = (colour: string, share: number) =>
  `<i class="end" style="display:inline-block;width:${(0.16 * share).toFixed(3)}em;height:${(0.62 * share).toFixed(3)}em;margin-left:0.14em;background:${colour};transform:skewX(-14deg)"></i>`;

/**
 * An i element takes a width and height here because D1's row is a flex container, which turns its
 * children into blocks. Colour and outline come from the row's rules.
 */
const block = (width: number, height: number) => `<i style="width:${width}px;height:${height}px"></i>`;

/** Cards that belong to the game rather than to a page. */
export const techCards: Record<string, CardMember> = {
  D1: {
    accents,
    intro: 0.9,
    // The card fades in as a slit of 5% of its width until 0.2, then widens to full by 0.5. The
    // caption flickers from 0.57 to 0.84, and the tag ends at 0.9, which is the intro. The scan
    // line passes once, from 0.8 to 3.2, on the main timeline, so it is over before the card
    // leaves at 5.
    build({ accent, camH, caption, channel, source }) {
      // Padding of 41 on each side leaves 960 - 82 = 878, the width given here. Tracking repeats
      // the letter-spacing of 1 pixel: at size 64 a letter counts as 64 * 0.76 + 1 = 49.64, so a
      // line holds 17 of them.
      const text = { max: 64, width: 878, height: 220, lineHeight: 1.12, glyph: 0.76, tracking: 1 };
      return {
        css: `${placeCss(camH)}
        .card { position: relative; width: 960px; box-sizing: border-box; background: ${ground}; padding: 22px 41px 24px; overflow: hidden; }
        .row { display: flex; align-items: center; gap: 8px; height: 24px; }
        .row i { background: ${accent}; } .row i:first-child { background: none; box-shadow: inset 0 0 0 2px ${accent}; }
        .row .line { flex: 1; height: 2px; opacity: 0.7; } .row .dot { width: 10px; height: 10px; border-radius: 50%; }
        .caption { ${wide} font-size: ${fitSize(caption, text)}px; line-height: 1.12; letter-spacing: 1px; color: #fff; margin: 16px 0 18px; text-wrap: balance; }
        .kept { white-space: nowrap; } .so-name { color: ${accent}; }
        .hazard { display: flex; justify-content: space-between; }
        .hazard i { width: 200px; height: 8px; background: repeating-linear-gradient(115deg, ${accent}99 0 10px, transparent 10px 20px); }
        .corner { position: absolute; width: 22px; height: 22px; border: 3px solid ${accent}; }
        .corner.one { left: 0; top: 0; border-right: 0; border-bottom: 0; } .corner.two { right: 0; bottom: 0; border-left: 0; border-top: 0; }
        .scan { position: absolute; left: 0; right: 0; top: -40px; height: 40px; background: linear-gradient(transparent, ${accent}33); }
        .tag { ${monoText} display: flex; align-items: center; gap: 12px; font-size: 27px; color: #fff; background: ${ground}; padding: 10px 22px 12px; margin-top: 8px; }
        .tag::before { content: ""; width: 12px; height: 12px; border-left: 4px solid ${accent}; border-bottom: 4px solid ${accent}; transform: rotate(45deg); }`,
        body: `<div class="place"><div class="card"><div class="scan"></div>
        <div class="row">${block(54, 16)}${block(8, 18)}${block(8, 10)}${block(8, 22)}<i class="dot"></i><i class="line"></i>${block(22, 14).repeat(3)}</div>
        <div class="caption">${namedCaption(caption, { endMark: endMark('#fff', 0.9), name: channel })}</div>
        <div class="hazard"><i></i><i></i></div><b class="corner one"></b><b class="corner two"></b></div>
        ${source ? `<div class="tag">${esc(source.toUpperCase())}</div>` : ''}</div>`,
        script: `intro.fromTo(".card", { scaleX: 0.05, opacity: 0 }, { opacity: 1, duration: 0.2 }, 0);
        intro.to(".card", { scaleX: 1, duration: 0.3, ease: "power3.inOut" }, 0.2);
        intro.fromTo(".caption", { opacity: 0 }, { keyframes: [{ opacity: 1, duration: 0.09 }, { opacity: 0.3, duration: 0.09 }, { opacity: 1, duration: 0.09 }] }, 0.57);
        intro.fromTo(".tag", { opacity: 0, y: 30 }, { opacity: 1, y: 0, duration: 0.3 }, 0.6);
        ${loopScript({ period: 2.4, at: 0.8, cycles: 1, build: 'loop.fromTo(".scan", { y: 0 }, { y: 520, duration: 2.4, ease: "none" }, 0);' })}
        ${blink}`,
      };
    },
  },
  D2: {
    accents,
    intro: 0.75,
    // The card drops 6 pixels past its place and is back at 0.45, just when the tag starts. The
    // lights take the default count, floor(5 / 0.8) = 6 rounds. The strip is given 6 rounds of one
    // second instead of the 5 that fit the show time, so it still moves during the exit from 5 to
    // 5.75. The caption arrives from namedCaption as finished HTML, so escaping it here again
    // would show its tags as text.
    build({ accent, camH, caption, channel, source }) {
      // Of the 960, padding takes 52, the two pairs of lights 56 and the gaps 36. That leaves 816,
      // so 788 keeps 28 in hand.
      const text = { max: 92, width: 788, height: 280, lineHeight: 1, glyph: 0.45 };
      // Each b is 124 pixels wide and the loop moves the strip by 124, so the end of a round looks
      // like its start and the jump back does not show. Changing the width means changing the
      // shift as well. Fourteen make 1736 pixels, more than the card's 960 plus one shift.
      const strip = '<b>LIVE Alert</b>'.repeat(14);
      return {
        css: `${placeCss(camH)}
        .card { width: 960px; background: ${ground}; }
        .strip { overflow: hidden; white-space: nowrap; background: ${accent}; color: ${ground}; ${condensed} font-size: 26px; line-height: 38px; }
        .strip div { display: flex; width: max-content; } .strip b { font-weight: inherit; width: 124px; }
        .words { display: flex; align-items: center; justify-content: space-between; gap: 18px; padding: 24px 26px 28px; }
        .lights { display: flex; gap: 8px; align-self: stretch; } .lights i { width: 10px; background: ${accent}; }
        .caption { ${condensed} flex: 1; text-align: center; text-wrap: balance; font-size: ${fitSize(caption, text)}px; line-height: 1; color: #fff; }
        .kept { white-space: nowrap; } .so-name { color: ${accent}; }
        .tag { ${monoText} align-self: center; font-size: 28px; color: #fff; background: ${ground}; padding: 10px 26px 12px; border-left: 8px solid ${accent}; border-right: 8px solid ${accent}; }`,
        body: `<div class="place"><div class="card"><div class="strip"><div>${strip}</div></div>
        <div class="words"><div class="lights"><i></i><i></i></div><div class="caption">${namedCaption(caption, { endMark: endMark('#F2F2F2', 0.8), name: channel })}</div><div class="lights"><i></i><i></i></div></div></div>
        ${source ? `<div class="tag">${esc(source)}</div>` : ''}</div>`,
        script: `intro.fromTo(".card", { y: -60, opacity: 0 }, { y: 6, opacity: 1, duration: 0.315, ease: "power2.out" }, 0);
        intro.to(".card", { y: 0, duration: 0.135 }, 0.315);
        intro.fromTo(".tag", { scaleX: 0.2, opacity: 0 }, { scaleX: 1, opacity: 1, duration: 0.3 }, 0.45);
        ${loopScript({ period: 0.8, build: 'loop.to(".lights i", { opacity: 0.35, duration: 0.4, ease: "sine.inOut" }, 0); loop.to(".lights i", { opacity: 1, duration: 0.4, ease: "sine.inOut" }, 0.4);' })}
        ${loopScript({ period: 1, cycles: 6, build: 'loop.fromTo(".strip div", { x: 0 }, { x: -124, duration: 1, ease: "none" }, 0);' })}`,
      };
    },
  },
  D3: {
    accents,
    intro: 0.6,
    // The clip first hides 84.3% of 960 and leaves about 151 pixels, just the side panel of 150.
    // GSAP applies the start values of a fromTo at once by default, so the clip already holds
    // while the panel grows, before its own tween begins at 0.15. The arrow on the panel is an
    // empty element drawn with borders alone: transparent above and below, solid on the left.
    build({ accent, camH, caption, source }) {
      // The panel's 150 and the caption's padding of 80 leave 730 of the 960, so 720 keeps 10 in
      // hand. A wider panel would need a smaller width here, another clip percentage and another
      // left margin for the tag.
      const text = { max: 84, width: 720, height: 230, lineHeight: 1.02, glyph: 0.47 };
      return {
        css: `${placeCss(camH)}
        .card { display: flex; width: 960px; background: ${ground}; }
        .side { flex: none; display: grid; place-items: center; width: 150px; background: ${accent}; }
        .side::before { content: ""; border: 30px solid transparent; border-left: 48px solid ${ground}; border-right: 0; margin-left: 8px; }
        .caption { ${condensed} color: #fff; font-size: ${fitSize(caption, text)}px; line-height: 1.02; padding: 30px 40px 32px; text-wrap: balance; }
        .tag { ${monoText} font-size: 27px; color: ${accent}; background: ${ground}; padding: 10px 20px 12px; margin-left: 150px; border-top: 2px solid #ffffff26; }`,
        body: `<div class="place"><div class="card"><div class="side"></div><div class="caption">${esc(caption)}</div></div>${source ? `<div class="tag">${esc(source)}</div>` : ''}</div>`,
        script: `intro.fromTo(".side", { scaleY: 0 }, { scaleY: 1, duration: 0.25, ease: "power3.out" }, 0);
        intro.fromTo(".card", { clipPath: "inset(0% 84.3% 0% 0%)" }, { clipPath: "inset(0% 0% 0% 0%)", duration: 0.35, ease: "power3.inOut" }, 0.15);
        intro.fromTo(".tag", { opacity: 0 }, { opacity: 1, duration: 0.2 }, 0.4);`,
      };
    },
  },
  D4: {
    accents,
    intro: 0.8,
    // Each word gets a span of its own so that the words can appear one by one. The stagger
    // spreads their starts over 0.55 seconds in total, however many there are, so the last is
    // there by 0.2 + 0.55 + 0.01 = 0.76, within the intro of 0.8. The spaces stay between the
    // spans, where lines can still break.
    build({ accent, camH, caption, source }) {
      // The letters of a monospaced font share one width, so glyph holds for each and not just on
      // average. At size 58 a letter takes 35.38 pixels, and 24 of them fit into 850.
      const text = { max: 58, width: 850, height: 230, lineHeight: 1.22, glyph: 0.61 };
      return {
        css: `${placeCss(camH)}
        .card { width: 960px; box-sizing: border-box; background: ${ground}f2; border-radius: 18px; padding: 30px 44px 36px; }
        .tag { ${monoText} font-size: 26px; color: ${accent}; margin-bottom: 12px; }
        .caption { ${monoText} color: #fff; font-size: ${fitSize(caption, text)}px; line-height: 1.22; }
        .dot { display: inline-block; width: 0.56em; height: 1em; margin-left: 0.12em; vertical-align: -0.14em; background: ${accent}; }`,
        body: `<div class="place"><div class="card">${source ? `<div class="tag">${esc(source)} ~</div>` : ''}<div class="caption">${caption
          .split(/\s+/)
          .map((word) => `<span class="word">${esc(word)}</span>`)
          .join(' ')}<i class="dot"></i></div></div></div>`,
        script: `intro.fromTo(".card", { opacity: 0, y: 20 }, { opacity: 1, y: 0, duration: 0.2 }, 0);
        intro.fromTo(".word", { opacity: 0 }, { opacity: 1, duration: 0.01, stagger: { amount: 0.55 } }, 0.2);
        ${blink}`,
      };
    },
  },
  D5: {
    accents,
    intro: 0.6,
    // The place rule here follows the shared one and so replaces its alignment, which centres a
    // card that is only as wide as its text needs. The corners are positioned against the card and
    // lie inside it, so their own scale comes on top of the card's.
    build({ accent, camH, caption, source }) {
      // The card can be 960 wide at most, and padding of 60 on each side leaves 840 for the 820
      // given here.
      const text = { max: 88, width: 820, height: 250, lineHeight: 1.04, glyph: 0.47 };
      return {
        css: `${placeCss(camH)}
        .place { align-items: center; }
        .card { position: relative; background: ${ground}d9; padding: 40px 60px 44px; max-width: 100%; box-sizing: border-box; text-align: center; }
        .caption { ${condensed} color: #fff; font-size: ${fitSize(caption, text)}px; line-height: 1.04; text-wrap: balance; }
        .tag { ${monoText} font-size: 27px; color: ${accent}; margin-top: 14px; }
        .corner { position: absolute; width: 44px; height: 44px; border: 6px solid ${accent}; }
        .corner.one { left: 0; top: 0; border-right: 0; border-bottom: 0; } .corner.two { right: 0; top: 0; border-left: 0; border-bottom: 0; }
        .corner.three { left: 0; bottom: 0; border-right: 0; border-top: 0; } .corner.four { right: 0; bottom: 0; border-left: 0; border-top: 0; }`,
        body: `<div class="place"><div class="card"><div class="caption">${esc(caption)}</div>${source ? `<div class="tag">${esc(source)}</div>` : ''}
        <b class="corner one"></b><b class="corner two"></b><b class="corner three"></b><b class="corner four"></b></div></div>`,
        script: `intro.fromTo(".card", { scale: 1.12, opacity: 0 }, { scale: 1, opacity: 1, duration: 0.35, ease: "power3.out" }, 0);
        intro.fromTo(".corner", { scale: 1.8 }, { scale: 1, duration: 0.4, ease: "power3.out" }, 0.1);`,
      };
    },
  },
  D6: {
    accents,
    intro: 0.7,
    // Overrides left and width to span 1080 pixels, while top and height still come from the
    // shared rule. A clip path changes nothing in the layout, so the two lines stand at their
    // final distance from the start and the card opens between them from 0.2 to 0.55.
    build({ accent, camH, caption, source }) {
      // Padding of 90 on each side leaves 1080 - 180 = 900, with nothing in hand. At size 60 a
      // letter counts as 47.4, so a single word of 19 letters needs 900.6 and brings the size down
      // to 59.
      const text = { max: 60, width: 900, height: 190, lineHeight: 1.12, glyph: 0.79 };
      return {
        css: `${placeCss(camH)}
        .place { left: 0; width: 1080px; align-items: stretch; }
        .card { background: ${ground}; padding: 34px 90px 38px; text-align: center; }
        .caption { ${wide} color: #fff; font-size: ${fitSize(caption, text)}px; line-height: 1.12; text-wrap: balance; }
        .tag { ${monoText} font-size: 26px; color: ${accent}; margin-top: 14px; }
        .line { height: 6px; background: ${accent}; }`,
        body: `<div class="place"><i class="line"></i><div class="card"><div class="caption">${esc(caption)}</div>${source ? `<div class="tag">${esc(source)}</div>` : ''}</div><i class="line"></i></div>`,
        script: `intro.fromTo(".line", { scaleX: 0 }, { scaleX: 1, duration: 0.35, ease: "power3.inOut" }, 0);
        intro.fromTo(".card", { clipPath: "inset(50% 0% 50% 0%)" }, { clipPath: "inset(0% 0% 0% 0%)", duration: 0.35, ease: "power3.out" }, 0.2);
        intro.fromTo(".caption", { opacity: 0 }, { opacity: 1, duration: 0.25 }, 0.4);`,
      };
    },
  },
};
