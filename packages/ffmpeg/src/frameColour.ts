import { askFfprobe, type VideoFacts } from './probe.ts';

/** What the pictures themselves say of their colours; a fact that they leave open is missing. */
export interface FrameColour {
  space?: string;
  primaries?: string;
  transfer?: string;
  /** What each key frame says, where the first picture contradicts its container: such a file was joined from others. */
  keyframeTransfers?: (string | undefined)[];
}

type Frame = Partial<Record<'color_space' | 'color_primaries' | 'color_transfer', string>>;

export const said = (fact: string | undefined) =>
  ['', 'unknown', 'unspecified', 'reserved'].includes(fact ?? '') ? undefined : fact;

/** Empty where the file cannot be asked. */
export async function probeFrameColour(file: string, video: VideoFacts): Promise<FrameColour> {
  const entries = ['-select_streams', 'V:0', '-show_entries', 'frame=color_space,color_primaries,color_transfer'];
  const framesOf = (...which: string[]) =>
    askFfprobe(file, [...entries, ...which]).then(
      (answer) => (answer as { frames?: Frame[] }).frames ?? [],
      (): Frame[] => [],
    );
  const [first] = await framesOf('-read_intervals', '%+#1');
  const transfer = said(first?.color_transfer);
  const colour = { space: said(first?.color_space), primaries: said(first?.color_primaries), transfer };
  const named = said(video.colour.transfer);
  if (!transfer || !named || transfer === named) return colour;
  const keyframes = await framesOf('-skip_frame', 'nokey');
  return { ...colour, keyframeTransfers: keyframes.map((frame) => said(frame.color_transfer)) };
}
