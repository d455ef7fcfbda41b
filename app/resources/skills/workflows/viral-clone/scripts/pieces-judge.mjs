// Judges a remake by its scores: node pieces-judge.mjs FOLDER, with windows.json and scores.json in it.
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Marks the judge's questions to the person; the chat does not show it. */
export const ASK_KEY = 'remix-difference';

const placeholder = 'TODO:';
/**
 * An answer counts as consent only if it equals these words exactly, so the question has to offer
 * them unchanged.
 */
const offer = 'Keep it as it is';
/**
 * Both ends still pass: 0.5 and 2 are fine, 0.4 is mentioned. It only leads to advice.
 */
const energyBand = { least: 0.5, most: 2 };
const similarityFloor = 0.35;

const listOf = (value) => (Array.isArray(value) ? value : []);
/** The app keeps it without the mark. */
const questionFor = (template, name, part) => `In ${template}, ${name} ${part} differently from the reference.`;

/**
 * Gives what is wrong with the window's own build list, or undefined if the piece can be judged by
 * it. An empty list, a blank item or one that is no text is a complaint.
 */
function windowComplaint({ name, build }) {
  const isUsable = listOf(build).length > 0 && build.every((item) => typeof item === 'string' && item.trim());
  if (!isUsable) return `${name}: G0 recorded no usable build items for this window; write them (watch.md step 4)`;
  if (!build.some((item) => item.trim().startsWith(placeholder))) return undefined;
  return `${name}: write what the hold does from the strip in place of "${placeholder}" (watch.md step 4)`;
}

/**
 * `fixed` can only be mended; the others the person may accept. Whoever has written down how the pictures differ has
 * seen both: that list stands for the build answers.
 */
function findings({ name, build }, piece) {
  const [fixed, motion] = [[], []];
  const differences = piece.look?.differences;
  if (Array.isArray(differences)) {
    const major = differences.filter(({ severity }) => severity === 'major');
    return { fixed, motion, look: major.map(({ what }) => `${name}: looks different from the reference: ${what}`) };
  }
  // Answers are matched by place and by text: the same items in another order count as not
  // answered. Only an item that is answered but not `done` can be accepted by the person.
  for (const [place, item] of build.entries()) {
    const answer = listOf(piece.build)[place];
    if (answer?.item !== item) fixed.push(`${name}: build item ${place + 1} not answered ("${item}")`);
    else if (answer.done !== true)
      motion.push(`${name}: not built as the reference: ${item}${answer.note ? ` (${answer.note})` : ''}`);
  }
  return { fixed, motion, look: [] };
}

/**
 * Hints that never decide whether the remake passes.
 */
function adviceOn({ name, fix, look, energy_ratio: energy, ssim_mean: similarity, ref_still: isStill }) {
  const minor = listOf(look?.differences).filter(({ severity }) => severity === 'minor');
  const moves = typeof energy === 'number';
  const isOff = moves && !isStill && (energy < energyBand.least || energy > energyBand.most);
  return [
    ...listOf(fix),
    ...minor.map(({ what }) => what),
    ...(isOff ? [`moves ${energy}× as much as the reference`] : []),
    ...(moves && typeof similarity === 'number' && similarity < similarityFloor
      ? [`looks different from the reference (ssim ${similarity}); see its sheet`]
      : []),
  ].map((words) => `${name}: ${words}`);
}

/**
 * Goes window by window: a missing piece or an unusable window ends the matter for it, otherwise
 * its differences become problems or, if the person agreed, `accepted`. It passes when no problem
 * is left.
 */
export function judgeRemixScores(scores, windows, answers = []) {
  const [problems, advice, accepted] = [[], [], []];
  const pieces = listOf(scores?.pieces);
  // Without these two checks the loop would find nothing to judge, and an empty list of problems
  // would pass.
  if (!pieces.length) problems.push('no piece is scored yet');
  else if (!listOf(windows).length) {
    problems.push(
      "G0's motion windows are missing, or the scores name another template than this remix uses (frame.md)",
    );
  }
  for (const window of problems.length ? [] : windows) {
    const { name } = window;
    const piece = pieces.find((one) => one.name === name);
    const complaint = piece ? windowComplaint(window) : `motion window "${name}" has no scored piece`;
    if (complaint) {
      problems.push(complaint);
      continue;
    }
    const { fixed, motion, look } = findings(window, piece);
    problems.push(...fixed);
    for (const [part, differences] of Object.entries({ moves: motion, looks: look })) {
      const question = questionFor(scores.template, name, part);
      // The latest answer to the question decides, so a person can take back a consent. `includes`
      // allows for other words around the question, but its own wording must stay the same or
      // earlier answers are no longer found.
      const yes = answers.findLast((one) => one.question?.includes(question))?.answer === offer;
      if (yes) accepted.push(...differences.map((difference) => `${difference}; accepted: ${offer}`));
      else problems.push(...differences);
      const marked = `[asked: ${ASK_KEY}] ${question}`;
      if (differences.length && !yes)
        advice.push(`${name}: to ask the person, start the question "${marked}" and offer "${offer}"`);
    }
    advice.push(...adviceOn(piece));
  }
  return { pass: problems.length === 0, problems, advice, accepted };
}

/** What the person has answered in this project. The app keeps it outside of it, where no agent writes. */
function givenAnswers() {
  // One JSON value a line, and a list in a line is spread out. With no file there are no answers,
  // and nothing is accepted.
  const file = process.env.VNA_RUN_ANSWERS;
  if (!file || !existsSync(file)) return [];
  return readFileSync(file, 'utf8')
    .split('\n')
    .flatMap((line) => {
      try {
        return JSON.parse(line) ?? [];
      } catch {
        return []; // cut short by a crash
      }
    });
}

// Judges only when started as a script, not when imported. The real path is compared because the
// script may be started through a link, and it is looked up only if it exists, or it would throw.
if (
  process.argv[1] &&
  existsSync(process.argv[1]) &&
  realpathSync(process.argv[1]) === fileURLToPath(import.meta.url)
) {
  const [reference, scores] = ['windows', 'scores']
    .map((name) => join(process.argv[2] ?? '.', `${name}.json`))
    .map((file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined));
  // Windows of another template are replaced by an empty list, which the judge reports as a
  // problem instead of comparing the wrong pieces.
  const verdict = judgeRemixScores(
    scores,
    reference?.template === scores?.template ? reference?.windows : [],
    givenAnswers(),
  );
  console.log(JSON.stringify(verdict, null, 2));
  process.exitCode = verdict.pass ? 0 : 1;
}
