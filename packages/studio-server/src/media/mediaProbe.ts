/*
 * Describes a file by the kind its name suggests and, for videos and images, by what ffprobe finds
 * in it. Colour, streams and film facts are drawn from one probe; a failed probe gives the
 * unprobed answer with a reason added, so callers get a result either way unless they abort.
 */
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe, type MediaFacts, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

const mostStreams = 8;
const hdrLabels = { pq: 'HDR10 (PQ)', hlg: 'HDR (HLG)', unknown: 'HDR' };

function colourOf(video: VideoFacts | null) {
  if (!video) return { dynamicRange: 'unknown', hdrTransfer: null, label: 'Unknown', isHdr: false };
  const { hdr, codec, profile, pixelFormat, colour, bitDepth } = video;
  // An `hdr` of 'unknown' is still HDR, under the plain label; only null means SDR.
  return {
    dynamicRange: hdr ? 'hdr' : 'sdr',
    hdrTransfer: hdr,
    label: hdr ? hdrLabels[hdr] : 'SDR',
    isHdr: hdr !== null,
    codecName: codec,
    profile,
    pixelFormat,
    colorSpace: colour.space,
    colorTransfer: colour.transfer,
    colorPrimaries: colour.primaries,
    bitsPerRawSample: bitDepth,
  };
}

/**
 * What is not known is left out instead of being set to null. Without a video width there is no
 * `source`, and a stream without a bitrate of its own takes that of the file.
 */
function filmFactsOf({ video, audio, seconds, bitrate }: MediaFacts) {
  const rate = video?.frameRate;
  return {
    hasAudio: audio !== null,
    ...(audio && { audioStream: audio.number }),
    hasAlpha: video?.hasAlpha ?? false,
    ...(seconds !== null && { durationSeconds: seconds }),
    ...(video?.width && {
      source: {
        width: video.width,
        height: video.height,
        rotation: video.rotation,
        bitDepth: video.bitDepth,
        bitrate: video.bitrate || bitrate,
        ...(rate && { frameRate: rate.num / rate.den, variableFrameRate: video.variableFrameRate }),
      },
    }),
  };
}

function whyUnread(failure: unknown): string {
  if (failure instanceof SyntaxError) return 'ffprobe returned invalid json';
  const isMissing = failure instanceof Refusal || (failure instanceof MediaFailure && failure.reason === 'missing');
  return isMissing ? 'ffprobe unavailable' : 'ffprobe failed';
}

/** What pages and agents are told about a file. A bad one is an answer too. */
export async function probeMedia(file: string, signal: AbortSignal) {
  const named = kindOf(file);
  const kind = named === 'video' || named === 'image' || named === 'audio' ? named : 'unknown';
  const unprobed = { kind, color: colourOf(null), streams: [] as string[] };
  // Sounds are not probed either, so their list of streams is empty.
  if (kind === 'audio' || kind === 'unknown') return unprobed;
  try {
    const facts = await probe(file, signal);
    const pictures = facts.video ? [`video:${facts.video.codec}`] : [];
    // The picture comes first and survives the cut: with ten sound streams, it and the first seven
    // are listed.
    const streams = [...pictures, ...facts.audioStreams.map(({ codec }) => `audio:${codec}`)].slice(0, mostStreams);
    return { kind, color: colourOf(facts.video), streams, ...(kind === 'video' && filmFactsOf(facts)) };
  } catch (failure) {
    // An aborted call must reject, or its end would pass for a fault of the file.
    signal.throwIfAborted();
    return { ...unprobed, probeError: whyUnread(failure) };
  }
}
