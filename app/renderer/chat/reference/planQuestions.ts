/*
 * Reads the shape and length of a reference video in the browser, then turns them into questions
 * for the person who wants a film like it. The facts pass from one function to the other: a
 * missing length is filled in on the second step, and the length sets which stretch of the video a
 * question points at.
 */
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export interface VideoFacts {
  shape: 'landscape' | 'portrait' | 'square';
  seconds: Seconds | null;
}

const unknown: VideoFacts = { shape: 'landscape', seconds: 30 };

/** Only its head is loaded. One that cannot be read counts as an ordinary film. */
export function readVideoFacts(address: string): Promise<VideoFacts> {
  const video = Object.assign(document.createElement('video'), { preload: 'metadata', src: address });
  return new Promise<VideoFacts>((resolve) => {
    video.addEventListener('error', () => resolve(unknown));
    video.addEventListener('loadedmetadata', () => {
      const { duration, videoHeight, videoWidth } = video;
      const shape = videoWidth === videoHeight ? 'square' : videoWidth > videoHeight ? 'landscape' : 'portrait';
      // A stream can report an endless duration. Null then says that the length is unknown while
      // the measured shape is kept.
      resolve({ shape, seconds: Number.isFinite(duration) && duration > 0 ? duration : null });
    });
  }).finally(() => {
    // Dropping the source and loading again makes the element let go of the file, after success
    // and failure alike.
    video.removeAttribute('src');
    video.load();
  });
}

/** How long an opening and an ending last. */
const EDGE: Seconds = 3;

/** What a reference leaves open, each where it happens in the video. */
export function planQuestions({ seconds, shape }: VideoFacts): QuestionItem[] {
  const length = seconds ?? unknown.seconds!;
  // A third is the most an edge may take, so the stretches never overlap. 30 s gives 0–3, 3–27 and
  // 27–30; 6 s gives 0–2, 2–4 and 4–6.
  const edge = Math.min(EDGE, length / 3);
  const item = (
    id: string,
    header: string,
    question: string,
    labels: string[],
    at?: [Seconds, Seconds],
  ): QuestionItem => ({
    id,
    header,
    question,
    options: labels.map((label) => ({ label, description: '' })),
    multiple: false,
    other: true,
    secret: false,
    ...(at && { place: { kind: 'time', start: at[0], end: at[1] } }),
  });
  return [
    item('opening', 'Opening', 'How should yours open?', ['The same way, with my subject', 'With my logo'], [0, edge]),
    item('voice', 'Voice', 'Who tells it?', ['A voice-over', 'Words on screen only'], [edge, length - edge]),
    item(
      'ending',
      'Ending',
      'What should people do at the end?',
      ['Visit my site', 'Just remember the name'],
      [length - edge, length],
    ),
    item('shape', 'Shape', 'Which shape is yours?', [
      `The same, ${shape}`,
      shape === 'portrait' ? 'Landscape' : 'Portrait',
    ]),
  ];
}
