/*
 * Collects the background for an agent's prompt: picked code, footage at a moment, inspirations,
 * credits and film references. `createPromptContext` sets up the credits line and the library
 * reader once, and the function it returns gathers the parts for one job side by side. The parts
 * come back in a fixed order, whichever is ready first. A part wrapped in `optional` turns a
 * failure into a noted error and an empty text.
 */
import { createCreditsLine } from '@vantora/account/creditsLine.ts';
import { clipRecipeOf } from '@vantora/making/clipRecipe.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import { readInspirationPicks } from '@vantora/runs/requests/inspirationPicks.ts';
import { footageAt } from '@vantora/tools/film/footageNotes.ts';
import { pickedCodeText, selectorsOf } from '@vantora/tools/film/pickedCode.ts';
import { filmReferences } from '@vantora/tools/library/filmReferences.ts';
import { libraryVideosReader } from '@vantora/tools/library/libraryVideos.ts';
import { momentsText } from '@vantora/tools/library/momentFolders.ts';
import { inspirationsText } from '@vantora/tools/library/savedInspirations.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { readerOf } from '@vantora/tools/preview/askFilm.ts';

/**
 * The rate is a fraction, so 30000/1001 gives about 29.97. A file without a video stream leaves
 * both values undefined.
 */
async function framesOf(project: Folder, file: ProjectPath) {
  const { frameRate, frames } = (await probe(await insideProject(project, file))).video ?? {};
  return { fps: frameRate ? frameRate.num / frameRate.den : undefined, frames };
}

async function picksText(project: Folder): Promise<string> {
  // Both the id and what was taken are quoted, so that they read as material and not as part of
  // the sentence around them.
  const picks = (await readInspirationPicks(project)).map(({ id, took }) => `${quote(id)}: ${quote(took)}`);
  return picks.length
    ? `Inspirations on this project's board, with what was taken from each (quoted): ${picks.join('; ')}.`
    : '';
}

/** An agent can do without these. */
function optional(failure: unknown): string {
  noteError(failure, 'promptContext');
  return '';
}

/** What the app knows about a request beyond what the person has pointed at. */
export function createPromptContext(host: Pick<Host, 'emit' | 'joints' | 'paths'>) {
  const { joints, paths } = host;
  // Null stands for an unknown amount: nobody pays, or the plan that came back is not an object
  // with a `left`.
  const credits = createCreditsLine(async () => {
    const { owner, plans } = payingOf(host);
    const payer = await owner();
    const plan = payer ? await plans.plan(payer) : null;
    return plan && typeof plan === 'object' ? plan.left : null;
  });
  joints.hear('account', ({ state }) => credits.account(state === 'signed-in'));
  // The listener above hears of changes, so the present state is asked for once here. Without an
  // account the whole chain is skipped, and nothing waits for the answer.
  void joints.ask('account')?.signedIn().then(credits.account);
  // The account is looked up at each access, not held on to. The environment variable has an
  // effect only in an unpackaged app.
  const readVideos = libraryVideosReader({
    access: async () => joints.ask('account')?.access(),
    standInFile: paths.packaged ? undefined : process.env.VNA_DESKTOP_LIBRARY_VIDEOS,
  });
  return ({ attachments = [], gestures = [], moment, projectPath: project, target, own }: JobRecord) => {
    // The set drops repeats, so an element that is both the target and under a gesture has its
    // code looked up once.
    const selectors = new Set([target, ...gestures.map((gesture) => gesture.target)].flatMap(selectorsOf));
    // A moment of 0 is a real one and gets its footage; just `undefined` skips it. The job's
    // stopping signal is handed to the film references, so that stopping the job reaches them too.
    // A rejection that `optional` does not catch rejects the whole answer.
    return Promise.all([
      pickedCodeText([...selectors], readerOf(project)).catch(optional),
      moment === undefined
        ? ''
        : footageAt(project, moment, { recipeOf: clipRecipeOf, probe: framesOf }).catch(optional),
      picksText(project),
      credits.line().then((line) => line ?? ''),
      Promise.resolve(momentsText(attachments)),
      inspirationsText(project, attachments).catch(optional),
      filmReferences(project, attachments, { readVideos, publicFolder: paths.resources, signal: own.stopping.signal }),
    ]);
  };
}
