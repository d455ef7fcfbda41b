/*
 * Lets an agent work on a film through the words of its transcripts: change stretches directly,
 * only suggest cuts, or propose a speaker's name. Edits and suggestions share one description of a
 * stretch and both go through an editor that `agentEdits` builds for the call. They part at the
 * end: edits are written to the project in turn, while suggested cuts are handed to `suggestions`.
 * A speaker's name skips that editor and goes straight to `wordEdits`.
 */
import type { SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import type { nameSpeaker, NamedSpeaker } from '@vantora/words/edits/speakerHints.ts';
import type { WordEdits } from '@vantora/words/edits/wordEdits.ts';
import { z } from 'zod';
import { tool, type ToolFamily } from '../tool.ts';
import { writeInTurn } from '../writeInTurn.ts';

interface ScriptToolParts {
  /**
   * One object serves both ways: `agentEdits` takes it as the editor's base and takes its
   * `wordsOf` separately, and the speaker tool calls its `nameSpeaker` directly.
   */
  wordEdits: WordEdits & {
    wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly TranscriptWord[]>;
    /**
     * `nameSpeaker` is imported as a type alone, so this borrows its result type without loading
     * the module.
     */
    nameSpeaker: (project: Folder, named: NamedSpeaker) => ReturnType<typeof nameSpeaker>;
  };
  suggestions: { suggest: (project: Folder, suggestions: SuggestedCut[]) => Promise<void> };
}

/**
 * Times count in the recording and not in the film, so a stretch keeps its numbers wherever its
 * clips lie. That is also why `take` exists: the same seconds may be used several times, and times
 * alone cannot tell those uses apart. `keepSound` and `room` have a meaning for pauses only, and a
 * `room` of 0 is a valid value, different from leaving it out.
 */
const stretch = z.object({
  src: z.string().min(1).describe("The recording's path in the project, as the transcript's src."),
  from: z.number().min(0).describe("The first word's start, in seconds of the recording."),
  to: z.number().describe("The last word's end, in seconds of the recording."),
  text: z
    .string()
    .min(1)
    .describe('The exact words, as the transcript has them, or pause for the silence between two.'),
  take: z.string().optional().describe('One use of the recording in the film, where it is used several times.'),
  keepSound: z.boolean().optional().describe('For a pause: lay none of the room’s own sound over the join.'),
  room: z.number().min(0).optional().describe('For a pause: how many seconds of it are to stay.'),
  why: z.string().max(200).optional().describe('The reason, as the person reads it.'),
});
/**
 * At least one stretch is required; the upper bound is the caller's, 200 for direct edits and 50
 * for suggestions that a person has to go through one by one.
 */
const stretches = (most: number) =>
  z.array(stretch).min(1).max(most).describe('Each stretch of words, or pause, by its recording and times.');

/** Editing a film by its words, as the person does in the Script. */
export function buildScriptTools({ wordEdits, suggestions }: ScriptToolParts): ToolFamily {
  // The editing module is loaded on the first edit or suggestion rather than when the tools are
  // built, so listing the tools does not pull it in. Later calls get the loaded module from the
  // runtime's cache, but each one still builds its own editor.
  async function agentEdits() {
    const { createAgentEdits } = await import('@vantora/words/edits/agentEdits.ts');
    return createAgentEdits({
      edits: wordEdits,
      wordsOf: wordEdits.wordsOf,
      // Every write of the editor passes through `writeInTurn` with this one reason. A write that
      // went around it would lose its place in the turn.
      write: (project, files) => writeInTurn(project, files, 'the words were edited'),
    });
  }
  return {
    // Looks at the project's file list anew on each check, so the tools appear once a first
    // transcript exists. Only the ending counts: `audio/talk.transcript.json` is enough, in
    // whatever folder it lies.
    isOffered: async ({ project }) =>
      (await listReadablePaths(project)).some((path) => path.endsWith('.transcript.json')),
    tools: [
      tool({
        name: 'script.editWords',
        teaches:
          "Cuts words or long pauses out of the film, or puts cut ones back, as Script's Cut and Put back do: the clips are split and closed up, and Script shows the words struck. Name each stretch by its recording, its first word's start, its last word's end and its exact words from the transcript; a stretch the transcript no longer has refuses the whole call. Mute silences the stretch in place, as Script's Silence does: the words leave the captions, the video keeps its length. Restore puts back only cuts an agent made: a person's cut or fix is refused, so ask them first. The edit joins this turn's undo step. The answer says what was written (a put back names the whole cut it took back), how many words, why any stretch was refused, and in told what a filler's cut could not take (say so to the person). Its seconds are signed video time removed: negative means longer, null means the duration was not established.",
        looksOnly: false,
        input: {
          kind: z
            .enum(['cut', 'restore', 'mute'])
            .describe(
              "cut takes them out; restore puts cut ones back; mute silences them and keeps the video's length.",
            ),
          stretches: stretches(200),
        },
        // The input is renamed to `named` because `stretches` is already the schema builder above.
        // The kind goes on unchanged, so cut, restore and mute all take this one path.
        use: async ({ kind, stretches: named }, { project }) => (await agentEdits()).edit(project, kind, named),
      }),
      tool({
        name: 'script.suggestEdits',
        teaches:
          "Suggests cuts for the person to decide: each stretch shows in the open project's Script as dashed words with your reason, and the person keeps or cuts it there. Nothing is cut and the film does not change. Name each stretch as script.editWords does (its recording, first word's start, last word's end, exact words); a stretch the transcript no longer has refuses the whole call, and so does a project not open in a window. Use script.editWords only when the person asked you to cut directly.",
        looksOnly: false,
        input: { stretches: stretches(50) },
        // The editor receives the named stretches and calls back with the cuts to show. The
        // callback binds the project here, so what is suggested lands in the same project that the
        // words were checked for.
        use: async ({ stretches: named }, { project }) =>
          (await agentEdits()).suggest(project, named, (cuts) => suggestions.suggest(project, cuts)),
      }),
      tool({
        name: 'script.nameSpeaker',
        teaches:
          'Suggests a name for a speaker, from words the transcript has them say about themselves ("Hi, I\'m Quilla"). Script shows "Is this Quilla?" on that speaker\'s first label; nothing is renamed until the person says yes. Suggest only the speaker\'s own name: a name that is only mentioned (an interviewee\'s guest, someone they quote) is not who is talking. You decide that; the app does not read the transcript for names.',
        looksOnly: false,
        input: {
          src: z.string().min(1).describe("The recording's path in the project, as the transcript's src."),
          speaker: z.string().min(1).describe("The speaker's label in that transcript (speaker_0)."),
          name: z.string().trim().min(1).max(60).describe("The speaker's name, as they said it."),
          heard: z
            .string()
            .min(1)
            .describe('The exact words the speaker said that tell it ("I\'m Quilla"), as the transcript has them.'),
        },
        // The input goes on whole, with the quoted words in `heard` next to the name. The name is
        // trimmed before its length is checked, so one of spaces alone fails the schema.
        use: (named, { project }) => wordEdits.nameSpeaker(project, named),
      }),
    ],
  };
}
