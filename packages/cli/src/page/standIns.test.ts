import { expect, test } from 'vitest';
import { sheetWithStandIns, withStandIns } from './standIns.ts';

const [video, audio] = [':is(video, vna-footage)', ':is(audio, vna-sound)'];

test('a style sheet finds what stands in for media, and its words, addresses and names stay', () => {
  const sheet = (one: string, other: string) => `
    /* it's the video { */ ${one}, #a > ${one}.full:not(${other}), .video, video-box { grid-area: video; ${one} { top: 0 } }
    p::after { content: "Watch the video {"; background: url(video/a{.png), url("audio/b.png"); animation: video 2s }
    @keyframes video { to { opacity: 0 } } @media (width > 1px) {${other}{ display: none } }`;
  expect(sheetWithStandIns(sheet('video', 'audio'))).toBe(sheet(video, audio));
  expect(withStandIns('video[title="my video"]')).toBe(`${video}[title="my video"]`);
});
