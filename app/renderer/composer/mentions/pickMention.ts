/*
 * Carries out the choice of a row in the "@" menu. Tools are handed on, things become a token at
 * once, and actions first ask the person for something through chooseTokens. For an action the
 * typed text is removed before the wait, and it is put back if no token comes of it.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { importFolder } from '../../frame/project/newProject.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { attachFiles, attachFromLibrary } from '../draft/attachFiles.ts';
import type { MessageTools } from '../menus/AbilityMenu.tsx';
import type { CaretMenuParts } from '../menus/CaretMenu.tsx';
import { askForAvatar } from '../../making/presenters/ownAvatars.ts';
import { askForVoice } from '../../making/voiceAsk.ts';
import { neighbour } from '../neighbours.ts';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { writePillToken } from '../references/promptReference.ts';
import type { MentionRow } from './mentionRows.ts';
import { rememberPick } from './storedRecents.ts';

const tell = (sentence: string) => noticeChannel('agent').showNotice(sentence, 'error');

/** Puts what a row stands for in the place of what was typed to find it. */
export async function pickMention(row: MentionRow, parts: CaretMenuParts, tools: MessageTools): Promise<void> {
  const { box, onClose, place, typed } = parts;
  onClose();
  if (row.kind === 'tool') return tools.pick(row.tool, 'tools', typed);
  if (row.kind !== 'action') {
    const { reference } = row;
    // The ideas neighbour may be absent, and then the pick goes on without telling it.
    if (reference.t === 'moment') neighbour('ideas')?.momentPicked(reference, place.project ? 'chat' : 'home');
    const token = reference.t === 'library' ? attachFromLibrary(place.project, reference) : writePillToken(reference);
    box.insertTokens([token], typed);
    rememberPick(row);
    return track(`mention_added:${row.kind}`);
  }
  // The range is valid now, but the text may change while a dialog is open, so it is cleared
  // before anything is awaited.
  box.replaceRange(typed, '');
  // This and the key action insert nothing and return early, so the typed words are not put back
  // for them.
  if (row.action === 'import') return void importFolder(tell);
  if (row.action === 'key') return openKeyAsk({ from: 'voices', goOn: false });
  try {
    const tokens = await chooseTokens(row.action, place);
    box.insertTokens(tokens);
    // An empty list means nothing was chosen, and control runs on to the code that restores the
    // words.
    if (tokens.length > 0) return track(`mention_added:${row.action === 'projects' ? 'project' : row.action}`);
  } catch (failure) {
    tell(failureSentence(failure));
  }
  // Nothing has taken its place, so it may have been a word of the message.
  if (!typed.query) return;
  box.insertWords(`@${typed.query}`);
  onClose();
}

/**
 * Resolves to an empty list when the person chooses nothing; failures reject and are reported by
 * pickMention.
 */
async function chooseTokens(action: string, { project, takes }: PromptPlace): Promise<string[]> {
  if (action === 'repo') {
    const repo = await desktop.repos.choose();
    return repo ? [writePillToken({ t: 'repo', path: repo.path, name: repo.name, origin: 'dialog' })] : [];
  }
  if (action === 'projects') {
    // The "!" requires a pickProject neighbour to be registered by the time this action is picked.
    const chosen = await neighbour('pickProject')!();
    return chosen ? [writePillToken({ t: 'project', path: chosen.path, name: chosen.name })] : [];
  }
  // Import and key have returned earlier, so what arrives here is the choice of files, narrowed by
  // takes where the place has one.
  if (action !== 'avatar' && action !== 'voice') {
    const chosen = await chooseFiles();
    return attachFiles(project, takes ? takes(chosen) : chosen);
  }
  const made = await (action === 'avatar' ? askForAvatar() : askForVoice());
  return made ? [writePillToken(made)] : [];
}
