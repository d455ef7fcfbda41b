import { openSource } from '@vantora/core/source/openSource.ts';
import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { silenceSettingOf, usualSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodePlan, EpisodeRecord, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { introductionsIn } from '../people/introductions.ts';
import { fillerSettingOf } from '../plan/planCuts.ts';
import { removedWordsMap, summarizeCutPlan } from '../plan/planSummary.ts';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord } from '../readRecord.ts';
import { episodePlan, episodeRows } from './episodeShapes.ts';

/**
 * Tells whether somebody has changed an episode's or a clip's page since it was written. A film that is opened gets ids where
 * it has none, and the colours of the cameras are kept in a record of their own.
 */
export const filmPrint = (html: string): string =>
  contentHash(html.replaceAll(/ data-vna-id="[^"]*"/g, '').replaceAll(laneColours, '$1'));
const laneColours = new RegExp(`(<${COLOR_GROUP_TAG}\\b[^>]*?) ${ATTRIBUTE.colorGrading}="[^"]*"`, 'g');

const parseRows = (text: string) => parseRecord(text, episodeRows);
/** Asked for at every percent of a long step, and the same until the episode changes. */
const findIntroductions = (text: string) => introductionsIn(parseRows(text)?.words ?? []);
const parsePlan = (text: string) => parseRecord(text, episodePlan);
const readPage = (html: string) => ({ print: filmPrint(html), seconds: secondsOf(html) });

/** What the episode's page was made from; nothing without an episode. */
export const readRows = (project: Folder): Promise<Readonly<EpisodeRows> | undefined> =>
  readOnce(project, records.episode, parseRows);

/** In one line: an episode of two hours has twenty thousand words, and the history keeps each state. */
export const recordText = (record: EpisodeRows | EpisodePlan): string => `${JSON.stringify(record)}\n`;

/** Nothing where this version of the app does not know the style. */
export async function readPlan(project: Folder): Promise<Readonly<EpisodePlan> | undefined> {
  const plan = await readOnce(project, records.plan, parsePlan);
  return plan && cutStyleOf(plan.style) ? plan : undefined;
}

function secondsOf(html: string): Seconds {
  const root = openSource(html).page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  return Math.round(Number(root?.getAttribute(ATTRIBUTE.duration)) * 10) / 10 || 0;
}

/** The episode as pages and agents see it. */
export async function readEpisode(project: Folder): Promise<EpisodeRecord | undefined> {
  const [plan, rows, page, introductions = []] = await Promise.all([
    readPlan(project),
    readRows(project),
    readOnce(project, FILM_PAGE, readPage),
    readOnce(project, records.episode, findIntroductions),
  ]);
  if (!plan || !rows) return undefined;
  const edited = rows.film !== undefined && page !== undefined && page.print !== rows.film;
  return {
    style: plan.style,
    silence: silenceSettingOf(plan.silence) ? plan.silence : usualSettings.silence,
    fillers: fillerSettingOf(plan.fillers),
    noise: plan.noise === 'clean' ? 'clean' : 'keep',
    production: plan.production === 'cut' ? 'cut' : 'keep',
    summary: summarizeCutPlan(plan, plan.recording),
    seconds: edited && page.seconds > 0 ? page.seconds : Math.round(rows.duration * 10) / 10,
    edited,
    removed: removedWordsMap(plan),
    ...(introductions.length > 0 && { introductions }),
    ...(plan.seating && { seating: plan.seating }),
  };
}
