/*
 * Turns a failed export into a written request for the project's agent and leaves it in the chat's
 * draft, unsent. A disk refusal leads to a request to free room; without one, the fault picks the
 * wording. The click and the later sending are tracked under the same offer name.
 */
import type { DiskRefusal, FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { projectChat, turnToChat } from '../composer/projectChat.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { systemWords } from '../frame/platform.ts';
import { track } from '../frame/reports.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';

/** Puts a request to the project's agent into the chat's box. The person reads it, and sends it or not. */
export function askForFix({ projectPath, error, fault, refusal }: FailedExport): void {
  const offer = refusal ? 'export_disk_fix' : 'export_script_fix';
  track(`${offer}_clicked`);
  const request = refusal ? roomRequest(refusal) : faultRequest(fault, error);
  const hint = "Review the request, then send it when you're ready.";
  const { draft } = projectChat(projectPath);
  const onSent = () => track(`${offer}_sent`);
  // `ask` gets the hint along with the request, but `add` takes none, so in that case the hint is
  // shown as a notice instead.
  if (!draft.ask(request, hint, onSent)) {
    // The person is writing something: it stays, and the request follows it.
    draft.add(request, onSent);
    noticeChannel('chat').showNotice(hint);
  }
  turnToChat();
}

/**
 * `more` is the room still lacking, not the whole size of the export. The rules are part of the
 * request because the agent acts on this text.
 */
function roomRequest({ more, disk, folder }: DiskRefusal): string {
  const trash = systemWords.trashName;
  return [
    `The export was refused: it needs about ${fileSize(more)} more free on ${disk}, where it renders to ${folder}.`,
    'Free that room without losing anything I care about:',
    "- Start with Vantora's own caches, and old renders and working copies the app can rebuild.",
    '- List what you would remove with each size before removing anything, and wait for my answer.',
    `- Move things to the ${trash}, never delete them.`,
    `- Files in the ${trash} still use the disk: once they are moved, tell me to empty it to get the room back.`,
    '- Never touch my own files without asking me first.',
  ].join('\n');
}

/**
 * Cuts the closing advice from the error before quoting it. "Scene a is missing. Add it, then
 * export again." becomes "Scene a is missing.", since the pattern cannot reach back across a full
 * stop. An error without such an ending is quoted whole.
 */
function faultRequest(fault: FailedExport['fault'], error: string): string {
  // The advice behind it is for the person.
  const said = `The engine said: ${error.replace(/ [^.]+, then export again\.$| Ask the agent [^\n]+/, '')}`;
  switch (fault) {
    case 'scene_missing':
      return [
        "The export stopped because a scene's file is missing.",
        said,
        "Write that scene's file, or take its reference out of index.html, so the video exports.",
      ].join('\n');
    case 'scene_empty':
      return [
        'The export stopped because a scene has no content.',
        said,
        "Put the scene's content in that file, or take its reference out of index.html, so the video exports.",
      ].join('\n');
    // A failure with no fault named gets the same general wording as a script fault.
    case 'script':
    case undefined:
      return [
        "The export stopped because the film's page is broken.",
        said,
        'Put that right, so the video exports.',
      ].join('\n');
  }
}
