import type { MediaFacts } from './probe.ts';

/** What Chromium reads in every build, by one of the names that FFmpeg gives each. */
const containers = new Set(['mp4', 'webm', 'ogg', 'mp3', 'wav', 'flac', 'aac']);
const pictures = new Set(['h264', 'vp8', 'vp9', 'av1']);
const sounds = /^(?:aac|mp3|opus|vorbis|flac|pcm_(?:u8|[suf]\d+[lb]e|alaw|mulaw))$/;

export const opensInBrowser = (media: Pick<MediaFacts, 'containers'>) =>
  media.containers.some((name) => containers.has(name));

export const showsInBrowser = ({ video }: Pick<MediaFacts, 'video'>) => video !== null && pictures.has(video.codec);

/** Without a sound there is none that could be missing. */
export const soundsInBrowser = ({ audio }: Pick<MediaFacts, 'audio'>) => audio === null || sounds.test(audio.codec);
