/*
 * Builds a table of hand edits, each pairing a gesture with two checks: a pattern for the saved
 * file, and an expression kept as source text for the picture. `handKinds` takes a getter and
 * calls it only inside the actions, so the table can be built before a film is open. An entry with
 * `on` needs that element chosen before `act` runs, since its action starts from the selection,
 * the inspector or a key. Nothing here runs the checks; a caller chooses, acts, waits for the save
 * and then compares.
 */
import type { Hands } from './handEdits.testkit.ts';

/** An edit by hand, and what it leaves. */
export interface Kind {
  /**
   * Not a key: `Resize layer` and others stand more than once, so a lookup by label finds only one
   * of them.
   */
  label: string;
  /** What is chosen on the picture before. */
  on?: string;
  /**
   * A drag or a menu click resolves once the input is sent, not once the file is written; `rest`
   * of the testkit waits for that.
   */
  act: () => Promise<unknown>;
  /** In the file afterwards. */
  written: RegExp;
  /** True in the picture afterwards, and without loading it anew where `inPlace` says so. */
  shows: string;
  inPlace?: true;
}

export const title = 'document.querySelector("#first-boat")';
const styleOf = (name: string, of = title) => `getComputedStyle(${of})["${name}"]`;
/**
 * The brackets let a caller put `!` in front; without them `!x !== null` would be true for every
 * `x`. The selector lands between single quotes, so only double quotes may stand in it.
 */
export const has = (selector: string) => `(document.querySelector('${selector}') !== null)`;

export function handKinds(hands: () => Hands): Kind[] {
  // Measures the grip right before the drag, so a layout that changed since the last step does not
  // matter.
  const dragGrip = async (grip: string, by: [number, number]) => hands().drag(await hands().middleOf(grip), by);

  return [
    {
      label: 'Move First boat',
      // How many seconds 25 pixels make depends on the timeline's scale, so both checks take a
      // range: "0" and "0.75" pass, "0.8" does not.
      act: () => dragGrip(hands().cell('first-boat'), [-25, 0]),
      written: /"first-boat"[^>]*data-start="0(?:\.[0-7]\d*)?"/,
      shows: `${title}.dataset.start < 0.8`,
      inPlace: true,
    },
    {
      label: 'Resize timeline clip',
      // Grabs 3 pixels inside the right edge, as a drag from the middle would move the clip. With
      // x 100 and width 200 it goes from 297 to 257.
      async act() {
        const { x, y, width } = (await hands().page.locator(hands().cell('first-boat')).boundingBox())!;
        await hands().drag([x + width - 3, y + 8], [-40, 0]);
      },
      written: /"first-boat"[^>]*data-duration="3\.\d+"/,
      shows: `${title}.dataset.duration < 4`,
      inPlace: true,
    },
    {
      label: 'Split First boat',
      act: () => hands().clipMenu('first-boat', 'Split at the playhead'),
      written: /id="first-boat-2"/,
      shows: has('#first-boat-2'),
    },
    {
      label: 'Duplicate First boat',
      // The pattern looks for a tween of the copy, so the animation has to be duplicated along
      // with the element.
      act: () => hands().clipMenu('first-boat', 'Duplicate'),
      written: /from\("#first-boat-2"/,
      shows: has('#first-boat-2'),
    },
    {
      // The script draws stars into it, and must go on running.
      label: 'Delete The lighthouse',
      // This pattern holds when something is gone: `[^]*` crosses line breaks and `^` without the
      // `m` flag is only the start of the file, so one `fromTo("#beam"` anywhere fails it. The
      // picture is asked for `data-start` too, so an untimed `#lighthouse` may remain for the
      // script.
      act: () => hands().clipMenu('lighthouse', 'Delete'),
      written: /^(?![^]*fromTo\("#beam")/,
      shows: `!${has('#lighthouse[data-start]')} && __timelines.film.duration() > 19`,
    },
    {
      label: 'Hide element',
      // Without `visibilityProperty`, `checkVisibility` would count an element with `visibility:
      // hidden` as visible.
      act: () => hands().clipMenu('first-boat', 'Hide from the film'),
      written: /data-hidden/,
      shows: `!${title}.checkVisibility({ visibilityProperty: true })`,
      inPlace: true,
    },
    {
      label: 'Lock First boat',
      act: () => hands().clipMenu('first-boat', 'Lock'),
      written: /data-timeline-locked/,
      shows: has('[data-timeline-locked]'),
      inPlace: true,
    },
    {
      label: 'Fade in Morning',
      // The items are pressed in order, each found by how its text begins, so the submenu's entry
      // comes second.
      act: () => hands().clipMenu('music', 'Fade in', '2 s'),
      written: /data-fade-in="2"/,
      shows: has('[data-fade-in]'),
      inPlace: true,
    },
    {
      label: 'Speed of Morning',
      act: () => hands().clipMenu('music', 'Speed', '2×'),
      written: /data-duration="10"[^>]*data-playback-rate="2"/,
      shows: has('[data-playback-rate]'),
      inPlace: true,
    },
    {
      label: 'Move layer',
      on: 'first-boat',
      act: () => dragGrip('[data-stage-selection]', [40, 30]),
      written: /"first-boat"[^>]*left: 2\d\d/,
      shows: `${title}.offsetLeft > 200`,
      inPlace: true,
    },
    {
      label: 'Resize layer',
      on: 'first-boat',
      act: () => dragGrip('[data-stage-corner="1 1"]', [60, 20]),
      written: /"first-boat"[^>]*width: \d+/,
      shows: `${title}.style.width !== ""`,
      inPlace: true,
    },
    {
      label: 'Rotate layer',
      on: 'first-boat',
      // Starts just inside the lower right corner of the last turn grip. The pattern wants a
      // positive angle of two digits or more: 35 passes, 7 and -35 do not. `getBoundingClientRect`
      // takes in the rotation, which `offsetHeight` would leave out.
      async act() {
        const { x, y, width, height } = (await hands().page.locator('[data-stage-turn]').last().boundingBox())!;
        await hands().drag([x + width - 4, y + height - 4], [-40, 110]);
      },
      written: /gsap\.set\("#first-boat", \{ rotation: [1-9]\d/,
      shows: `${title}.getBoundingClientRect().height > 400`,
      inPlace: true,
    },
    {
      label: 'Crop layer',
      on: 'first-boat',
      // The crop grip is measured only after the menu item is pressed. Pulling it 50 pixels left
      // may change only the second value of `inset`, the right side.
      act: () =>
        hands()
          .layerMenu('Crop')
          .then(() => dragGrip('[data-stage-crop="1 0"]', [-50, 0])),
      written: /clip-path: inset\(0px [\d.]+px 0px 0px\)/,
      shows: `${styleOf('clipPath')} !== "none"`,
      inPlace: true,
    },
    {
      label: 'Retype First boat',
      on: 'first-boat',
      // Typing waits for the text field, or the first letters could go elsewhere. Both checks want
      // "Last" alone, so the old words must be replaced, and Escape must keep what was typed.
      async act() {
        await hands().page.mouse.dblclick(...(await hands().middleOf('[data-stage-selection]')));
        await hands().page.locator('[data-typing]').waitFor();
        await hands().page.keyboard.type('Last');
        await hands().page.keyboard.press('Escape');
      },
      written: />Last<\/h1>/,
      shows: `${title}.textContent === "Last"`,
      inPlace: true,
    },
    {
      label: 'Restyle First boat',
      on: 'first-boat',
      // The style stands in a double-quoted attribute, so the quotes around the font's name are
      // written as `&quot;`.
      act: () => hands().pickFont('Archivo'),
      written: /font-family: &quot;Archivo/,
      shows: `${styleOf('fontFamily')} === "Archivo"`,
      inPlace: true,
    },
    {
      label: 'Restyle First boat',
      on: 'first-boat',
      act: () => hands().typeInInspector('Corners', '24', 'Corners'),
      written: /"first-boat"[^>]*border-radius: 24px/,
      shows: `${styleOf('borderRadius')} === "24px"`,
      inPlace: true,
    },
    {
      label: 'Resize layer',
      on: 'first-boat',
      act: () => hands().typeInInspector('W', '800'),
      written: /"first-boat"[^>]*width: 800px/,
      // It takes two lines now, and still begins where it did.
      shows: `${title}.offsetHeight > 400 && Math.abs(${title}.offsetTop - 168) < 1`,
      inPlace: true,
    },
    {
      label: 'Time animation of First boat',
      on: 'first-boat',
      // The button is found by a pattern because its name may go on after these words. `[^;]*`
      // keeps the match within one statement of the script.
      act: () => hands().typeInInspector('Lasts', '2.5', /^Rises in/),
      written: /"#first-boat"[^;]*duration: 2.5/,
      shows: `gsap.getTweensOf(${title})[0].duration() === 2.5`,
      inPlace: true,
    },
    {
      label: 'Animate First boat',
      on: 'first-boat',
      // The field counts in percent: 40 becomes an opacity of 0.4.
      act: () => hands().typeInInspector('Opacity', '40'),
      written: /opacity: 0\.4/,
      shows: `${styleOf('opacity')} === "0.4"`,
      inPlace: true,
    },
    {
      label: 'Enable keyframes',
      on: 'first-boat',
      act: () => hands().layerMenu('Add a keyframe here'),
      written: /keyframes:/,
      shows: `gsap.getTweensOf(${title}).some(({ vars }) => vars.keyframes)`,
      inPlace: true,
    },
    {
      label: 'Bring to front',
      on: 'harbour',
      // The topmost element at that point may be a child of `#harbour`, hence `closest`.
      act: () => hands().layerMenu('Bring to front'),
      written: /z-index: \d/,
      shows: 'document.elementFromPoint(500, 280).closest("#harbour") !== null',
      inPlace: true,
    },
    {
      label: 'Replace Harbour picture',
      on: 'harbour-picture',
      act: () => hands().layerMenu('Replace with', 'room.webp'),
      written: /src="assets\/room.webp"/,
      shows: has('img[src*="room"]'),
      inPlace: true,
    },
    {
      label: 'Group elements',
      on: 'first-boat',
      // Shift stays down during the click so that the second element joins the selection, and
      // `[data-stage-other]` must appear before grouping. The click is a share of the film's box,
      // so it fits any shown size: in 1000 by 500 it lands 200 right and 205 down. The new parent
      // must not shift the title from 164.
      async act() {
        const { x, y, width, height } = (await hands().page.locator('[data-film-box]').boundingBox())!;
        await hands().page.keyboard.down('Shift');
        await hands().page.mouse.click(x + width * 0.2, y + height * 0.41);
        await hands().page.keyboard.up('Shift');
        await hands().page.locator('[data-stage-other]').first().waitFor();
        await hands().layerMenu('Group');
      },
      written: /<div id="group-1"/,
      shows: `${title}.parentElement.id === "group-1" && ${title}.getBoundingClientRect().left === 164`,
    },
    {
      label: 'Add composition to timeline',
      // Calls the drop handler directly, without a mouse. The film must then last 23 seconds, 5
      // beyond the start at 18.
      act: () => hands().run(`edits.onCompositionDrop('compositions/timetable.html', { start: 18, track: 0 })`),
      written: /id="film"[^>]*data-duration="23"/,
      shows: has('#timetable-2'),
    },
    {
      label: 'Change aspect ratio',
      // `Boolean` reduces the result to a plain value that can be handed back from the page.
      act: () => hands().run(`film.aspect.change('index.html', '1:1').then(Boolean)`),
      written: /data-width="1080"/,
      shows: 'document.querySelector("#film").offsetWidth === 1080',
    },
    {
      label: 'Resize layer',
      on: 'first-boat',
      // The lookahead refuses a style with a height of its own. It asks for a space or semicolon
      // before `height:`, so `line-height:` is still allowed.
      act: () => dragGrip('[data-stage-side="1 0"]', [-120, 0]),
      written: /"first-boat"[^>]*style="(?![^"]*[; ]height:)[^"]*width: \d+/,
      // Its height stays that of its words, and its left side where it was.
      shows: `${title}.style.width !== "" && ${title}.style.height === "" && Math.abs(${title}.getBoundingClientRect().left - 164) < 1`,
      inPlace: true,
    },
    {
      label: 'Move layer',
      on: 'first-boat',
      // ArrowLeft takes off one pixel, from 164 to 163; the two upward steps must leave the left
      // side alone.
      async act() {
        for (const key of ['ArrowLeft', 'Shift+ArrowUp', 'ArrowUp'])
          await hands().page.keyboard.press(`Control+${key}`);
      },
      written: /"first-boat"[^>]*left: 163px/,
      shows: `${title}.offsetLeft === 163`,
      inPlace: true,
    },
    {
      label: 'Bring forward',
      on: 'harbour',
      // The closing quote in `id="harbour"` keeps `harbour-picture` from matching. A computed
      // `auto` would mean no z-index was set.
      act: () => hands().page.keyboard.press(']'),
      written: /id="harbour"[^>]*z-index: \d/,
      shows: `${styleOf('zIndex', 'document.querySelector("#harbour")')} !== 'auto'`,
    },
  ];
}
