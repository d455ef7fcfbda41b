/*
 * Turns the JSON lines that the tool prints into a percentage and a stage text, and carries them
 * into a job's state. A line is parsed into an event, the event's `done` and `total` become a
 * fraction, and the fraction is placed within the range of its stage. `noteProgress` then merges
 * the result into the state, which it changes in place.
 */
import { percentIn, READING_LABEL, stageOf } from '@vantora/studio-contracts/exports/renderStages.ts';
import {
  type CloudEventCode,
  PREPARATION_CODES,
  type RenderEvent,
} from '@vantora/studio-contracts/exports/toolLines.ts';
import type { RenderState } from '@vantora/studio-contracts/exports/renderRecords.ts';

/** Each with its part of the whole, in percent. */
const cloudStages: Record<CloudEventCode, { label: string; from: number; to: number }> = {
  pack: { label: 'Getting ready to upload', from: 0, to: 5 },
  upload: { label: 'Uploading', from: 5, to: 30 },
  cloud_render: { label: 'Rendering in the cloud', from: 30, to: 94 },
  download: { label: 'Downloading', from: 94, to: 99 },
};
/**
 * Own keys alone count, so a code such as "toString" is not taken for a stage.
 */
const isOfCloud = (code: string): code is CloudEventCode => Object.hasOwn(cloudStages, code);

export interface RenderProgress {
  step: RenderEvent['code'];
  progress: number;
  stage: string;
  frame?: number;
  loweredDb?: number;
  note?: string;
}

/** What one line of the tool's output tells of the render; nothing for any other line. */
export function readProgress(line: string): RenderProgress | undefined {
  const event = readEvent(line);
  const progress = event && progressOf(event);
  return progress && { step: event.code, note: event.note, ...progress };
}

function progressOf({ code, done, total, loweredDb }: RenderEvent): Omit<RenderProgress, 'step'> | undefined {
  // Undefined when either number is absent or the total is 0, which also avoids a division by
  // zero. A `done` beyond the total counts as 1.
  const fraction = done !== undefined && total !== undefined && total > 0 ? Math.min(1, done / total) : undefined;
  const percent = fraction === undefined ? '' : `${Math.floor(fraction * 100)}%`;
  if (isOfCloud(code)) {
    const { label, from, to } = cloudStages[code];
    // An upload with 50 of 200 done gives 5 + 0.25 × 25 = 11.25 and "Uploading · 25%". At 0 the
    // label stands alone.
    return { progress: from + (fraction ?? 0) * (to - from), stage: fraction ? `${label} · ${percent}` : label };
  }
  if (code === 'extract_video')
    return {
      progress: percentIn('prepare', fraction ?? 0),
      stage: [READING_LABEL, percent].filter(Boolean).join(' · '),
    };
  if (code === 'capture') {
    // Without a usable total there is no frame number to show, so the line counts for nothing.
    if (fraction === undefined) return undefined;
    const frame = Math.min(done!, total!);
    const stage = `${stageOf('capture').label} · frame ${frame} of ${total}`;
    return { progress: percentIn('capture', fraction), stage, frame };
  }
  if (code === 'encode' || code === 'assemble') {
    const { label } = stageOf(code);
    return {
      progress: percentIn(code, fraction ?? 0),
      stage: code === 'encode' && percent ? `${label} ${percent}` : label,
    };
  }
  // `readEvent` lets any string through as a code; one that no branch knows ends here with -1. The
  // first preparation code fills 1/5 of the stage, the second 2/5.
  const step = PREPARATION_CODES.indexOf(code);
  if (step < 0) return undefined;
  return {
    progress: percentIn('prepare', (step + 1) / 5),
    stage: stageOf('prepare').label,
    ...(loweredDb !== undefined && { loweredDb }),
  };
}

/** Takes progress over into the job's state: it never goes back, so a second pass of the tool changes nothing. */
export function noteProgress(state: RenderState, { progress, stage, frame, loweredDb, note }: RenderProgress): void {
  // Note and loudness are taken before the check on progress, so a line that comes late still
  // delivers them. A note already contained in the text is not added twice.
  if (note && !state.note?.includes(note)) addNote(state, note);
  if (loweredDb !== undefined) state.audioLoweredDb = loweredDb;
  // Equal progress passes, so the stage text and the time are still renewed.
  if (progress < state.progress) return;
  state.progress = progress;
  state.progressAt = Date.now();
  if (frame !== undefined) state.lastFrame = frame;
  state.stage = withNote(stage, state.note);
}

export function addNote(state: RenderState, note: string): void {
  state.note = state.note ? `${state.note} ${note}` : note;
}

export function withNote(stage: string, note: string | undefined): string {
  return note ? `${stage}. ${note}` : stage;
}

function readEvent(line: string): RenderEvent | undefined {
  const text = line.trim();
  // Spares ordinary output the parser; a broken line that does begin with a brace ends in the
  // `catch`.
  if (!text.startsWith('{')) return undefined;
  try {
    const { code, done, total, loweredDb, note } = JSON.parse(text) as Record<string, unknown>;
    if (typeof code !== 'string') return undefined;
    return {
      code: code as RenderEvent['code'],
      ...(typeof done === 'number' && { done }),
      ...(typeof total === 'number' && { total }),
      ...(typeof loweredDb === 'number' && { loweredDb }),
      ...(typeof note === 'string' && { note }),
    };
  } catch {
    return undefined;
  }
}
