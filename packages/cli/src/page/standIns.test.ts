/*
 * Fills one style sheet template twice, with bare element names as input and with their
 * replacements as the expected output, so everything outside the three slots has to come through
 * untouched.
 */
import { expect, test } from 'vitest';
import { sheetWithStandIns, withStandIns } from './standIns.ts';

const [video, audio] = [':is(video, vna-footage)', ':is(audio, vna-sound)'];
/**
 * `:where` adds no specificity, so this selector still weighs as much as a bare `canvas`.
 */
const canvas = 'canvas:where(:not(#vna-capture, vna-footage > *))';

test('a style sheet finds what stands in for media, and its words, addresses and names stay', () => {
  const sheet = (one: string, other: string, third: string) => `
    /* it's the video { */ ${one}, #a > ${one}.full:not(${other}), .video, video-box { grid-area: video; ${one} { top: 0 } } ${third}.a, canvas-box { }
    p::after { content: "Watch the video {"; background: url(video/a{.png), url("audio/b.png"); animation: video 2s }
    @keyframes video { to { opacity: 0 } } @media (width > 1px) {${other}{ display: none } }`;
  expect(sheetWithStandIns(sheet('video', 'audio', 'canvas'))).toBe(sheet(video, audio, canvas));
  expect(withStandIns('video[title="my video"]')).toBe(`${video}[title="my video"]`);
});
