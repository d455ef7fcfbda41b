import type { LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { keepLesson, lessonStateOf } from './lessonState.ts';

type Change = Partial<LessonSession>;
type Saved = Promise<LessonSession | null>;

const latest = new Map<Folder, { asked: string; saved: Saved }>();

/**
 * Saves where the person stands, one change of a project after another; null when it could not be saved. A press that is
 * repeated meanwhile is the same save. Of `quiz`, the answers that are new are enough.
 */
export function saveLessonSession(project: Folder, change: Change): Saved {
  const asked = JSON.stringify(change);
  const before = latest.get(project);
  if (before?.asked === asked) return before.saved;
  const own = { asked, saved: (before?.saved ?? Promise.resolve()).then(() => save(project, change)) };
  latest.set(project, own);
  void own.saved.then(() => latest.get(project) === own && latest.delete(project));
  return own.saved;
}

async function save(project: Folder, change: Change): Saved {
  const state = lessonStateOf(project);
  if (!state) return null;
  const whole = change.quiz ? { ...change, quiz: { ...state.session.quiz, ...change.quiz } } : change;
  try {
    const session = await desktop.lessons.saveSession(project, whole);
    keepLesson(project, state.lesson, session);
    return session;
  } catch {
    return null;
  }
}
