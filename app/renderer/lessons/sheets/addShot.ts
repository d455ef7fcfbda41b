/*
 * Puts a picked moment into another project's message box, with a sentence that names its part,
 * and then records the addition in the lesson's session. The order matters: the project list is
 * refreshed before the target is tested, and the draft is written before the save. A failed save
 * takes the words back out.
 */
import type { PromptMoment } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { momentRoles, type MomentRole } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';
import { recentProjects, refreshProjects } from '../../frame/project/recentProjects.ts';
import { workingProjects } from '../../runs/projectRuns.ts';
import { saveLessonSession } from '../lessonSession.ts';

/** What a shot can be in a film. Recordings are the person's own. */
export const shotParts = (Object.keys(momentRoles) as MomentRole[]).filter((role) => role !== 'a-roll');

/**
 * Refuses the lesson's own project, a project whose folder is gone, and one with work running.
 */
export const isFree = ({ folderGone, path }: RecentProject, lesson: Folder, working: readonly Folder[]): boolean =>
  path !== lesson && !folderGone && !working.includes(path);

interface Shot {
  /** The lesson's own. */
  project: Folder;
  target: Folder;
  moment: PromptMoment;
  part: MomentRole;
}

/** The shot waits in the other project's message box. Answers why it does not. */
export async function addShot({ moment, part, project, target }: Shot): Promise<string | undefined> {
  await refreshProjects();
  const working = workingProjects();
  // A target that is no longer in the refreshed list is refused like a busy one, before its draft
  // is touched.
  if (!recentProjects().some((one) => one.path === target && isFree(one, project, working)))
    return "Couldn't add it: that project is gone or busy. Pick another.";
  const draft = draftOf(target);
  const { words: before } = draft.getState();
  const words = `${withTokens(before, [writePillToken({ t: 'moment', ...moment })])}Use this shot as the ${part}.`;
  draft.setState({ words });
  if (await saveLessonSession(project, { added: { path: target, part } })) {
    neighbour('ideas')?.momentPicked(moment, 'chat');
    return undefined;
  }
  // The old words return only if the box still holds exactly what was written here. Anything typed
  // during the save is kept.
  if (draft.getState().words === words) draft.setState({ words: before });
  return "Couldn't add it. Try again.";
}
