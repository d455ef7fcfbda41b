import type { GuideRequest } from '@vantora/studio-contracts/chat/projectChat.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { requestAgent } from '../agents/agentChoice.ts';
import { agentForSend } from '../connect/connectAgent.ts';
import { copyFile, copyFromDisk, copyFromLibrary } from '../draft/attachFiles.ts';
import { draftOf } from '../draft/draftStore.ts';
import { heldFile } from '../draft/fileCopies.ts';
import { neighbour } from '../neighbours.ts';
import { pillKeyOf, referencesIn, referencesOf, replaceTokens, writePillToken } from '../references/promptReference.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { sendDraft } from '../send/sendDraft.ts';
import { SITE_SLOT } from '../slots/slots.data.ts';
import { rowOfFile } from '../staged/stagedEditRow.ts';
import { abilityById } from '../tools/abilities.data.ts';
import { makeProject } from './makeProject.ts';
import { newProjectPlan } from './newProjectPlan.ts';

interface NewProjectOptions {
  /** The words are safe in the new project. */
  onOpened: () => void;
  guide?: GuideRequest;
  /** Files of this computer that were picked for it, beside those that the words name. */
  files?: readonly string[];
  /** The film is made from recordings, and those of sound belong to it too. */
  fromRecordings?: boolean;
  /** The id of its brand kit, where that is not the one chosen on Home. */
  kit?: string;
  /** Gets the reference video of a remix, once that is in the project. */
  withReference?: (project: RecentProject, video: ProjectPath) => Promise<void>;
}

/**
 * Makes a project for a request, brings in what the words name, opens it and sends the request there. What fails before
 * it opens leaves no project behind; from then on the words are the new project's, which gets them back if they cannot
 * be sent.
 */
export async function createProjectAndSend(words: string, options: NewProjectOptions): Promise<void> {
  const { files = [], fromRecordings = false, guide, kit, onOpened, withReference } = options;
  const { asksAgent, name } = newProjectPlan(words);
  if (asksAgent) await agentForSend(null, guide);
  guide?.signal.throwIfAborted();
  const inspirations = inspirationsIn(words);
  const fill = async (made: RecentProject) => {
    const { path } = made;
    const [example] = referencesOf(words, 'viral-template');
    const brought = example && (await neighbour('referenceExamples')!.bring(path, example.id));
    const followed = brought?.video;
    if (followed !== undefined) await withReference?.(made, followed);
    const picked = (await copyFromDisk(path, files)).map(fileToken);
    let own = [...picked, await placeAttachments(made, words)].join(' ').trim();
    if (brought?.template) own += `\nWhat the reference is built from lies in ${brought.template}: build on it.`;
    const footage = footageIn(own, { sound: fromRecordings || !asksAgent, pictures: !asksAgent });
    if (footage.length > 0 && followed === undefined) await desktop.projects.beginFilm(path, footage);
    await turnOnSkills(path, words);
    guide?.signal.throwIfAborted();
    return { followed, isFilm: footage.length > 0, own };
  };
  const { filled, project } = await makeProject(name, kit, fill, inspirations.length > 0 ? { inspirations } : {});
  const { path } = project;
  const { followed, isFilm, own } = filled;
  // Files alone are the film by now, and ask for nothing.
  draftOf(path).setState({
    words: isFilm && !asksAgent ? '' : own,
    rows: followed === undefined ? [] : [rowOfFile(followed)],
  });
  onOpened();
  setProject(project, guide ? 'zibbo' : 'send');
  void refreshProjects();
  // A site of the person's own is the brand of a remix.
  const hasSite = referencesOf(own, 'slot').some(({ key, v }) => key === SITE_SLOT && v);
  if (!asksAgent) return;
  const isSent = await sendDraft(path, { guide, more: hasSite ? { brandKit: null } : {} });
  // This page says why; who has asked from elsewhere does not see it.
  if (!isSent && guide) throw new Refusal('The request was not sent. Open Vantora to try again.');
}

function fileToken(path: ProjectPath): string {
  const name = path.slice(path.lastIndexOf('/') + 1);
  return writePillToken({ t: 'file', path, name, kind: kindOf(name) });
}

/** What the film is made after. */
const inspirationsIn = (words: string): string[] =>
  referencesIn(words).flatMap((one) =>
    one.t === 'moment' || one.t === 'inspiration' ? one.id : one.t === 'template' ? one.name : [],
  );

/** Recordings are what the film is made of. Pictures and sound are too where nobody is asked to do anything with them. */
const footageIn = (words: string, { pictures, sound }: { sound: boolean; pictures: boolean }): ProjectPath[] =>
  referencesOf(words, 'file')
    .filter(({ kind }) => kind === 'video' || (sound && kind === 'audio') || (pictures && kind === 'image'))
    .flatMap(({ path }) => path || []);

/** The words with every file at its place in the project. */
export async function placeAttachments(project: RecentProject, words: string): Promise<string> {
  const placed = new Map<string, string>();
  // Nothing may still be writing into a folder that is thrown away.
  const ends = await Promise.allSettled(
    referencesIn(words).map(async (reference) => {
      const token = await bringIn(project, reference);
      if (token) placed.set(pillKeyOf(reference), token);
    }),
  );
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
  return replaceTokens(words, (reference) => placed.get(pillKeyOf(reference)));
}

async function bringIn(project: RecentProject, reference: PromptReference): Promise<string | undefined> {
  if (reference.t === 'library') {
    const { kind, name, seconds, sha } = reference;
    return writePillToken({ t: 'file', path: await copyFromLibrary(project, sha), name, kind, seconds });
  }
  if (reference.t !== 'file' && reference.t !== 'slot') return undefined;
  const file = reference.copy && heldFile(reference.copy);
  if (!file) return undefined;
  const path = await copyFile(project, file);
  const name = path.slice(path.lastIndexOf('/') + 1);
  const there =
    reference.t === 'file' ? { ...reference, path, name } : { ...reference, paths: [path], v: name, was: undefined };
  return writePillToken({ ...there, copy: undefined });
}

async function turnOnSkills(project: string, words: string): Promise<void> {
  const { engine } = requestAgent(project);
  const ofTools = referencesOf(words, 'ability').flatMap(({ id }) => abilityById(id)?.skill ?? []);
  const { workflows = [] } = ofTools.length > 0 ? await desktop.agent.skills(project, engine) : {};
  const wanted = workflows.filter(({ name }) => ofTools.includes(name));
  for (const { id, name } of [...referencesOf(words, 'skill'), ...wanted]) {
    await desktop.agent.setSkill(project, id, true, engine).catch((cause: unknown) => {
      throw new Refusal(`Couldn't turn on ${name} for the new project. Try again.`, { cause });
    });
  }
}
