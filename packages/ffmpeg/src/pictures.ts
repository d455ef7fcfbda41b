import { abilities } from './abilities.ts';
import type { VideoFacts } from './probe.ts';

/** Filters that bring a wide range of light down to what an ordinary screen shows; none for a film without one. */
export async function toneMap(video: VideoFacts | null): Promise<string[]> {
  if (!video?.hdr) return [];
  const { filters } = await abilities();
  if (!filters.has('zscale') || !filters.has('tonemap')) return [];
  // The filter refuses a picture that does not say what its colours mean.
  const { space, primaries, transfer } = video.colour;
  const said = (fact: string, usual: string) => (['', 'unknown', 'reserved'].includes(fact) ? usual : fact);
  return [
    `setparams=colorspace=${said(space, 'bt2020nc')}:color_primaries=${said(primaries, 'bt2020')}:color_trc=${said(transfer, 'bt2020-10')}`,
    'zscale=t=linear:npl=100,format=gbrpf32le,zscale=p=bt709,tonemap=tonemap=hable:desat=0,zscale=t=bt709:m=bt709:r=tv',
  ];
}

/** Stands before the input: the usual decoders of these codecs leave the transparency out. */
export function pictureDecoder(video: VideoFacts | null): string[] {
  const decoders: Record<string, string> = { vp8: 'libvpx', vp9: 'libvpx-vp9' };
  const decoder = video?.hasAlpha ? decoders[video.codec] : undefined;
  return decoder ? ['-c:v', decoder] : [];
}
