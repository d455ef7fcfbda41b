/** The names that a person has given to the voices of a film's recordings. They stand on the film's own element. */
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import { z } from 'zod';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { openSource } from '../source/openSource.ts';

const ATTRIBUTE = 'data-words-speakers';
const ROOT = `[${names.compositionId}]`;
const byRecording = z.record(z.string(), z.record(z.string(), z.string())).default({});
const speakerNames = z.object({ names: byRecording, into: byRecording });

export function readSpeakerNames(html: string): SpeakerNames {
  try {
    return speakerNames.parse(JSON.parse(openSource(html).page.querySelector(ROOT)?.getAttribute(ATTRIBUTE) ?? '{}'));
  } catch {
    return { names: {}, into: {} };
  }
}

/** Null for a page without a film. */
export function writeSpeakerNames(html: string, wanted: SpeakerNames): string | null {
  const source = openSource(html);
  const root = source.page.querySelector(ROOT);
  if (!root) return null;
  const checked = speakerNames.parse(wanted);
  const isEmpty = Object.keys({ ...checked.names, ...checked.into }).length === 0;
  source.setAttribute(root, ATTRIBUTE, isEmpty ? null : JSON.stringify(checked));
  return source.text();
}
