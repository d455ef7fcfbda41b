/*
 * Sends a usage event over the desktop bridge without waiting; a failure only warns in the
 * console.
 */
import type { lessonEvents } from '@vantora/studio-contracts/lessons/lessonSession.ts';

/** For the reports on usage. */
export function tellLesson(name: (typeof lessonEvents)[number], fields: Record<string, unknown>): void {
  desktop.lessons.event(name, fields).catch((failure: unknown) => console.warn('[lessons]', failure));
}
