import { abilities } from './abilities.ts';
import { probeFrameColour, said, type FrameColour } from './frameColour.ts';
import type { VideoFacts } from './probe.ts';

const wideTransfers = new Set(['smpte2084', 'arib-std-b67']);
/** The light, in nits, that counts as white. Beside ordinary pictures it is what the standards call paper white. */
const referenceNits = { alone: 100, besideOrdinary: 203 };

const frameColours = new WeakMap<VideoFacts, Promise<FrameColour>>();

/** Filters that bring a wide range of light down to what an ordinary screen shows; none for a film without one. */
export async function toneMap(file: string, video: VideoFacts | null): Promise<string[]> {
  if (!video?.hdr) return [];
  const { filters } = await abilities();
  if (!filters.has('zscale') || !filters.has('tonemap')) return [];
  if (!frameColours.has(video)) frameColours.set(video, probeFrameColour(file, video));
  const frames = await frameColours.get(video)!;

  // The filter refuses a picture that does not say what its colours mean; what a picture does say is left as it is.
  const { colour } = video;
  const transfer = frames.transfer ?? said(colour.transfer) ?? 'bt2020-10';
  const tags = [
    !frames.space && `colorspace=${said(colour.space) ?? 'bt2020nc'}`,
    !frames.primaries && `color_primaries=${said(colour.primaries) ?? 'bt2020'}`,
    !frames.transfer && `color_trc=${transfer}`,
  ].filter(Boolean);
  const ranges = new Set(frames.keyframeTransfers?.map((one) => wideTransfers.has(one ?? transfer)));
  // Full colour resolution: with half of it, zscale refuses an odd width or height, as a thumbnail often has.
  const prepared = ['format=yuv444p10le|yuva444p10le', ...(tags.length ? [`setparams=${tags.join(':')}`] : [])];
  // Wide colours at an ordinary brightness: pressing the light together as well would only make the picture dim.
  if (!wideTransfers.has(transfer) && !ranges.has(true)) return [...prepared, 'zscale=p=bt709:t=bt709:m=bt709:r=tv'];
  const nits = ranges.size > 1 ? referenceNits.besideOrdinary : referenceNits.alone;
  return [
    ...prepared,
    `zscale=t=linear:npl=${nits},format=gbrpf32le,zscale=p=bt709,tonemap=tonemap=hable:desat=0,zscale=t=bt709:m=bt709:r=tv`,
  ];
}

/** A filter for coders that take no odd sizes; it follows one that has fitted the picture into a box. */
export const toEvenSize = "scale='max(2,trunc(iw/2)*2)':'max(2,trunc(ih/2)*2)'";

/** Stands before the input: the usual decoders of these codecs leave the transparency out. */
export function pictureDecoder(video: VideoFacts | null): string[] {
  const decoders: Record<string, string> = { vp8: 'libvpx', vp9: 'libvpx-vp9' };
  const decoder = video?.hasAlpha ? decoders[video.codec] : undefined;
  return decoder ? ['-c:v', decoder] : [];
}
