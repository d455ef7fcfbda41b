/*
 * Prints, sets or clears the colour grade that one element of a project page carries as an
 * attribute. A call without a selector, a grade or the clear flag gets the table of allowed
 * values, and no page is read. Otherwise `treat` reads the page, finds the element, settles the
 * new grade and writes the page back only if its text changed. The checks made here come before
 * the write, so a call that they refuse leaves the page as it was.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { checkGrading } from '@vantora/core/grading/checkGrading.ts';
import * as keys from '@vantora/core/grading/gradingKeys.data.ts';
import { VNA_COLOR_GRADING_PRESETS } from '@vantora/core/grading/gradingPresets.data.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { relative, resolve, sep } from 'node:path';
import { type Command, type CommandCall, textOf } from './command.ts';

/**
 * Printed as the answer to a bare call, and partly used as rules: `attribute`, `elements` and
 * `preset` are read by the functions below, so a change there also changes what is accepted.
 * Ranges of the other parts are only shown from here; `checkGrading` judges the values.
 */
const contract = {
  attribute: COMPOSITION_ATTRIBUTES.colorGrading,
  elements: ['video', 'img', 'canvas', COLOR_GROUP_TAG],
  preset: Object.keys(VNA_COLOR_GRADING_PRESETS),
  intensity: { min: 0, max: 1 },
  adjust: keys.ADJUST_RANGES,
  wheels: { keys: keys.VNA_COLOR_GRADING_WHEEL_KEYS, each: keys.WHEEL_RANGES },
  curves: {
    keys: keys.VNA_COLOR_GRADING_CURVE_KEYS,
    each: `2 to ${keys.CURVE_POINT_LIMIT} [input, output], from 0 to 1`,
  },
  hueCurves: { keys: keys.HUE_CURVE_RANGES, each: `3 to ${keys.CURVE_POINT_LIMIT} [hueDegrees, delta]` },
  secondaries: [keys.SECONDARY_RANGES],
  details: keys.DETAIL_RANGES,
  effects: keys.EFFECT_RANGES,
  palette: '2 to 6 colours, each "#RRGGBB"',
  lut: { src: 'a .cube file of the project', intensity: { min: 0, max: 1 } },
};

export const mediaTreatmentCommand: Command = {
  usage: 'media-treatment --selector <css>',
  help: 'Grades a video, picture or canvas of a film.\nWithout --selector it prints all that a grade may hold.',
  example: `vantora media-treatment --project my-film --selector "#clip" --grading '{"preset":"golden-hour"}'`,
  options: {
    project: { type: 'string', value: 'FOLDER', help: 'The film; this folder when left out' },
    file: { type: 'string', value: 'PAGE', help: 'The page of the project that holds the element' },
    selector: { type: 'string', value: 'CSS', help: 'Finds exactly one element' },
    grading: { type: 'string', value: 'JSON', help: 'Its new grade; without it, the one it has is printed' },
    clear: { type: 'boolean', help: 'Takes its grade away' },
    json: { type: 'boolean' }, // it answers in JSON anyway
  },
  async run({ options }) {
    // `--project` and `--file` do not count, so a call with only these still prints the table.
    // `--clear` alone goes on to `treat`, which asks for the selector.
    const asksOnly = [options.selector, options.grading, options.clear].every((given) => given === undefined);
    process.stdout.write(`${JSON.stringify(asksOnly ? contract : await treat(options), null, 2)}\n`);
  },
};

async function treat(options: CommandCall['options']) {
  const project = resolve(textOf(options.project) ?? '.');
  // Brings the page to one form, relative to the project and with forward slashes:
  // `./scenes/../index.html` becomes `index.html`. Messages and the answer show this form.
  const file = relative(project, resolve(project, textOf(options.file) ?? FILM_PAGE)).replaceAll(sep, '/');
  const selector = textOf(options.selector);
  if (!selector) throw new Refusal('Name the element: --selector "#clip".');
  if (options.clear && options.grading !== undefined) throw new Refusal('Give --grading or --clear, not both.');
  const bytes = await unlessMissing(readInside(project, file));
  if (!bytes) throw new Refusal(`There is no ${file} in ${project}.`);
  const before = bytes.toString();
  // Bytes that are not UTF-8 turn into replacement characters when decoded, and encoding them
  // again gives other bytes: a lone E9 comes back as EF BF BD. Writing such a page would spoil
  // parts that nobody asked to change.
  if (!bytes.equals(Buffer.from(before))) throw new Refusal(`${file} is not written in UTF-8, so it is left as it is.`);

  const source = openSource(before);
  const element = oneMedia(source, selector, file);
  // Three outcomes: null for `--clear`, a JSON text for a new grade, and undefined when neither
  // was given. Undefined has to stay apart from null, since it means that the present grade is
  // only printed.
  const wanted = options.clear ? null : readGrade(textOf(options.grading));
  if (wanted !== undefined) source.setAttribute(element, contract.attribute, wanted);
  const after = source.text();
  // Setting the grade that is already there can leave the text the same; then nothing is written
  // and `changed` is false.
  if (after !== before) await writeInside(project, file, after);
  return { ok: true, file, selector, changed: after !== before, grading: element.getAttribute(contract.attribute) };
}

function oneMedia(source: ReturnType<typeof openSource>, selector: string, file: string) {
  let found;
  try {
    found = source.page.querySelectorAll(selector);
  } catch (cause) {
    throw new Refusal(`"${selector}" is no selector.`, { cause });
  }
  // No match and several matches are both refused, so a grade is not put on an element picked by
  // chance.
  if (found.length !== 1)
    throw new Refusal(`"${selector}" finds ${found.length} elements in ${file}. It must find one.`);
  const element = found[0]!;
  if (contract.elements.includes(element.tagName)) return element;
  throw new Refusal(`"${selector}" is a <${element.tagName}>. Name the video, picture or canvas itself.`);
}

function readGrade(text: string | undefined): string | undefined {
  if (text === undefined) return undefined;
  let grade: unknown;
  try {
    grade = JSON.parse(text);
  } catch (cause) {
    throw new Refusal('--grading is no JSON. "vantora media-treatment" prints what it may hold.', { cause });
  }
  const issues = checkGrading(grade).map(({ path, message, hint }) => `${path} ${message}. ${hint ?? ''}`.trim());
  // `null` is valid JSON, and taking `preset` out of it would throw; the empty object prevents
  // that. The name must match exactly, capitals included.
  const { preset } = (grade ?? {}) as { preset?: unknown };
  if (preset !== undefined && !contract.preset.includes(preset as string))
    issues.push(`preset is one of ${contract.preset.join(', ')}.`);
  // Issues are gathered first and told together, a line each, so that one try shows all that were
  // found.
  if (issues.length > 0) throw new Refusal(issues.join('\n'));
  // Written anew from the parsed value, which drops spacing: `{ "preset": "golden-hour" }` is
  // stored as `{"preset":"golden-hour"}`.
  return JSON.stringify(grade);
}
