/*
 * Lints whole projects that exist only as records from path to text. The helpers page, mount,
 * sound and video write the HTML, and lint serves the record to lintProject through the functions
 * it would use to read a folder. One table compares codes, another adds facts about a video file,
 * and the last test looks at the file, line and hint of each finding.
 */
import { expect, test } from 'vitest';
import { lintProject } from './lintProject.ts';
import type { ProjectMedia } from './readProject.ts';

const page = (id: string, body: string) =>
  `<div data-composition-id="${id}" data-width="1920" data-height="1080" data-duration="20" data-no-timeline>\n${body}</div>`;
const mount = (file: string, start: number, duration: number) =>
  `<i data-composition-src="${file}" data-start="${start}" data-duration="${duration}"></i>`;
const sound = (src: string, start: number, duration: number, track = 2) =>
  `<audio src="${src}" data-start="${start}" data-duration="${duration}" data-track-index="${track}"></audio>`;
/**
 * The address is escaped while the file is called a b.mp4, so the rules have to decode it to find
 * the file and its facts.
 */
const video = (mediaStart: number) =>
  `<video muted id="v" src="a%20b.mp4" data-start="0" data-media-start="${mediaStart}"></video>`;

async function lint(files: Record<string, string>, media: Record<string, ProjectMedia> = {}) {
  const { findings } = await lintProject({
    files: Object.keys(files),
    // An empty text stays an empty text, since ?? replaces just null and undefined; a path that is
    // not in the record reads as null.
    readText: async (path) => files[path] ?? null,
    mediaFacts: async (path) => media[path] ?? null,
  });
  return findings;
}

// On track 2 the sounds run 0 to 5, 4 to 8 and 8 to 9: the first two overlap, the last two only
// touch, and 4 to 8 on track 3 is apart. A scene mounted at 10 for 2 seconds cuts its sound of 9
// seconds to 10 to 12, between neighbours that end at 10 and begin at 12. In the last row a start
// of 5 and a media start of 5 put the scene's clock at 0; its sound ends at 2, before the mount
// shows, and so cannot meet the one at 5.
test.each<{ why: string; files: Record<string, string>; codes: string[] }>([
  { why: 'nothing', files: { 'index.html': page('a', '') }, codes: [] },
  {
    why: 'scenes that mount each other, one by its own folder',
    files: {
      'index.html': page('a', mount('scenes/b.html', 0, 5)),
      'scenes/b.html': page('b', `${mount('c.html', 0, 5)}<p data-layer="1"></p>`),
      'scenes/c.html': page('c', `${mount('scenes/b.html', 0, 5)}<p data-layer="1"></p>`),
    },
    codes: ['deprecated_data_layer', 'deprecated_data_layer'],
  },
  {
    why: "two films beside each other; the other program's copy does not count",
    files: { 'index.html': page('a', '<p></p>'), 'old.html': page('b', ''), '._index.html': 'data-composition-id' },
    codes: ['multiple_root_compositions'],
  },
  {
    why: 'scenes that are missing or empty',
    files: { 'index.html': page('a', mount('b.html', 0, 5) + mount('c.html', 5, 5)), 'c.html': '<p></p>' },
    codes: ['missing_composition_id', 'sub_composition_unusable', 'sub_composition_unusable'],
  },
  {
    why: 'a film that stands in another file',
    files: { 'index.html': page('a', ''), 'scenes/b.html': page('b', '<p class="clip"></p>') },
    codes: ['blank_root_with_standalone_composition'],
  },
  {
    why: 'a sound that nobody plays',
    files: { 'index.html': page('a', ''), 'song.MP3': '' },
    codes: ['audio_file_without_element'],
  },
  {
    why: "sounds from the scene's folder and from the project's, and one that is missing",
    files: {
      'index.html': page('a', mount('scenes/b.html', 0, 5)),
      'scenes/b.html': page(
        'b',
        ['one.mp3', 'assets/two.mp3', 'three.mp3', 'https://a.example/b.mp3']
          .map((src) => `<audio src="${src}"></audio>`)
          .join(''),
      ),
      'scenes/one.mp3': '',
      'assets/two.mp3': '',
    },
    codes: ['audio_src_not_found'],
  },
  {
    why: 'a sound that its address looks for outside of the project',
    files: { 'index.html': page('a', '<audio src="../assets/two.mp3"></audio>'), 'assets/two.mp3': '' },
    codes: ['audio_src_not_found'],
  },
  {
    why: 'files that styles ask for',
    files: {
      'index.html': `<link rel="stylesheet" href="css/a.css"><style>p { mask-image: url(css/dots.png) } b { background: url(no.png) }</style>${page('a', '')}`,
      'css/a.css':
        'p { background: url("dots.png"); mask-image: url(gone.png) }\nb { background: url("../gone.png") } i { background: url(/x.png) }',
      'css/dots.png': '',
    },
    codes: ['texture_mask_asset_not_found', 'missing_stylesheet_asset'],
  },
  {
    why: 'a mask that is missing, in styles with a slip',
    files: {
      'index.html': `<style>b { color: red; i { mask-image: url(no.png) }</style>${page('a', '')}`,
    },
    codes: ['texture_mask_asset_not_found'],
  },
  {
    why: 'sounds over each other on one track',
    files: {
      'index.html': page(
        'a',
        sound('a.mp3', 0, 5) + sound('b.mp3', 4, 4) + sound('a.mp3', 8, 1) + sound('b.mp3', 4, 4, 3),
      ),
      'a.mp3': '',
      'b.mp3': '',
    },
    codes: ['duplicate_audio_track'],
  },
  {
    why: 'a sound that is only heard while its scene is shown',
    files: {
      'index.html': page('a', mount('scenes/b.html', 10, 2) + sound('a.mp3', 5, 5) + sound('a.mp3', 12, 5)),
      'scenes/b.html': page('b', sound('a.mp3', 0, 9)),
      'a.mp3': '',
    },
    codes: [],
  },
  {
    why: 'a scene written as a template, whose sounds overlap and whose script swaps a file',
    files: {
      'index.html': page('a', mount('scenes/b.html', 0, 9)),
      'scenes/b.html': `<template>${page('b', `${sound('a.mp3', 0, 5).repeat(2)}<script>document.querySelector("audio").src = "b.mp3"</script>`)}</template>`,
      'a.mp3': '',
    },
    codes: ['media_runtime_src_mutation', 'duplicate_audio_track'],
  },
  {
    why: 'a scene that is cut in two after its sound is over',
    files: {
      'index.html': page(
        'a',
        mount('scenes/b.html', 5, 5).replace('<i', '<i data-media-start="5"') + sound('a.mp3', 5, 5),
      ),
      'scenes/b.html': page('b', sound('a.mp3', 0, 2)),
      'a.mp3': '',
    },
    codes: [],
  },
])('a project with $why', async ({ files, codes }) => {
  // Scenes that mount each other must come to an end here, with each file reported once.
  expect((await lint(files)).map(({ code }) => code)).toEqual(codes);
});

// A start at 4 is the very end of the file and leaves nothing to show. At 3.96 there is still a
// rest of 0.04 seconds, so just the codec is reported.
test.each([
  [4, 'h264', ['video_media_start_at_or_past_eof']],
  [3.96, 'hevc', ['hevc_preview_codec']],
])('a video of 4 seconds that begins at %s, in %s', async (mediaStart, videoCodec, codes) => {
  const files = { 'index.html': page('a', video(mediaStart)), 'a b.mp4': '' };
  const findings = await lint(files, { 'a b.mp4': { seconds: 4, videoCodec } });
  expect(findings.map(({ code }) => code)).toEqual(codes);
});

// The style looks for gone.png in its own folder css, while the file lies at the top, so the hint
// has to offer the way up. Both scripts ask for a random id, but the one in three.min.js is
// expected to pass without a finding.
test('what a linked file does wrong is told at its place there', async () => {
  const findings = await lint({
    'index.html': `<link rel="stylesheet" href="css/a.css"><script src="js/film.js"></script><script src="js/three.min.js"></script>${page('a', '<p></p>')}`,
    'css/a.css': 'p {}\n b { background: url(gone.png) }',
    'js/film.js': 'const x = 1;\nconst y = crypto.randomUUID();',
    'js/three.min.js': 'crypto.randomUUID()',
    'gone.png': '',
  });
  expect(findings.map(({ code, file, line, fixHint }) => [code, file, line, fixHint])).toEqual([
    ['non_deterministic_code', 'js/film.js', 2, expect.any(String)],
    ['missing_stylesheet_asset', 'css/a.css', 2, expect.stringContaining('"../gone.png"')],
  ]);
});
