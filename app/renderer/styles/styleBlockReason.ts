/*
 * Turns the state of the chat check, the name and a save elsewhere into one sentence on why saving
 * is blocked. The first check that holds wins, so a blank name is mentioned only when nothing else
 * stands in the way.
 */
import type { StyleSources } from '@vantora/studio-contracts/styles/savedStyle.ts';

export type SourceStatus = 'checking' | 'failed' | StyleSources;

/** Why a style cannot be saved now; null where it can. */
export function styleBlockReason(sources: SourceStatus, name: string, isOtherSaved: boolean): string | null {
  if (sources === 'checking') return "Checking this project's chats…";
  if (sources === 'failed') return "Couldn't read this project's chats.";
  if (sources.sessions === 0)
    return sources.otherEngines > 0
      ? 'Style extraction reads Claude Code and Vantora agent chats, and this project was made with another agent.'
      : 'This project has no Claude Code or Vantora agent chat to read.';
  if (isOtherSaved) return "Another project's style is being saved.";
  return name.trim() ? null : 'Give the style a name.';
}
