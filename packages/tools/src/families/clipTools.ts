/*
 * Offers two tools that order generated video: a general one for clips, chains of segments, copies
 * at 2k and re-performances, and one for a single tested camera shot. Both share `options`, whose
 * friendly names `requestOf` turns into the fields of a `VideoRequest`. The camera wording is then
 * added by `withCamera` or `shotRequest`, and `checked` turns an answer from them, or from the
 * option rules, into a `Refusal`. What passes goes to the `make` handed in, which places the
 * order, so refusals from these checks come before anything is paid for.
 */
import { cameraMoves, looks, targetMoves } from '@vantora/making/clips/shots.data.ts';
import { promptMode, promptModes, shotRequest, withCamera } from '@vantora/making/clips/shotRules.ts';
import { longestClip, longestPiece, mostSegments } from '@vantora/studio-contracts/making/clipChain.ts';
import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultVideoModel, videoModelIds } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { checkVideoOptions, describeOption } from '@vantora/studio-contracts/making/videoOptions.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { callReperform, reperformInput, type Reperformances, withoutReperform } from './reperformInput.ts';
import { writeShotNote } from '../making/shotNote.ts';
import { type ToolAnswer, type ToolCall, tool } from '../tool.ts';

/** `id`: of the order; the same request within one conversation is one, unless said. */
type Make = (call: ToolCall, action: string, request: VideoRequest, id?: string) => Promise<ToolAnswer>;

/**
 * Trimming comes before the length check, so a prompt of blanks alone is rejected as empty.
 */
const prompt = z.string().trim().min(1).max(5000);
const file = z.string().min(1).max(1000);
/**
 * `z.enum` wants a list with at least one name, which `Object.keys` cannot promise; the cast does,
 * so a table given here must not be empty.
 */
const oneOf = <Name extends string>(table: Record<Name, unknown>) => z.enum(Object.keys(table) as [Name, ...Name[]]);

/** What both tools pass on. */
const options = {
  model: z.enum(videoModelIds).default(defaultVideoModel),
  resolution: z.string().max(20).optional().describe(describeOption('resolution').description),
  aspect_ratio: z.string().max(20).optional().describe(describeOption('aspect_ratio').description),
  first_frame: file.optional().describe('Picture of the project that the clip begins with; not with references'),
  last_frame: file.optional().describe('Picture that it ends with: minimax-h3-max alone'),
  references: z
    .array(file)
    .max(43)
    .default([])
    .describe(
      'Pictures keep a person, a product or a place: <Picture 1> in the prompt is the first. Videos give the movement, as their picture alone; one that shows people needs a picture of who is seen instead; recordings the sound, for minimax-h3-max, which needs one reference',
    ),
  generate_audio: z.boolean().optional().describe('seedance-2.5 alone; on unless said'),
  seed: z.int().min(0).max(4_294_967_295).optional().describe('The same one gives the same clip again'),
  prompt_enhancement: z
    .enum(promptModes)
    .optional()
    .describe(
      `How freely the service rewrites the prompt. Disabled, one generation of Tessel 1 is at most ${longestPiece} s; a long clip always goes so`,
    ),
  name: z
    .string()
    .max(100)
    .transform((name) => name.replaceAll(/[^\p{L}\p{N} ._-]+/gu, ' ').replaceAll(/^[. ]+|[. ]+$/g, ''))
    .optional()
    .describe('Short and plain, for the file; without ending'),
};
/**
 * The type after parsing: `model` and `references` are present because they have defaults, and
 * `name` is already cleaned.
 */
type Options = z.output<z.ZodObject<typeof options>>;

/** The tool's words as the service has them. */
function requestOf<Rest extends object>({
  first_frame: image,
  last_frame: end,
  name,
  prompt_enhancement: how,
  references,
  ...rest
}: Options & Rest) {
  const byKind = (kind: string) => references.filter((path) => kindOf(path) === kind);
  const [videos, sounds] = [byKind('video'), byKind('audio')];
  // Whatever is neither video nor audio counts as a picture, also a file whose kind is not
  // recognised. From a.png, b.mp4 and c.mp3 come one picture, one video and one recording, each
  // list in the order given, which matters because prompts refer to pictures by number.
  const pictures = references.filter((path) => !videos.includes(path) && !sounds.includes(path));
  // Fields without a value are left out instead of sent empty: a length of 0 spreads to nothing. A
  // name can vanish this way too. "The/door.." is cleaned to "The door", but ".." is cleaned to an
  // empty string and no name is sent. `promptMode` comes after `rest`, so its fields win over
  // equal ones there.
  return {
    kind: 'video' as const,
    ...rest,
    ...promptMode(rest.model, how),
    ...(image && { image }),
    ...(end && { end_frame: end }),
    ...(pictures.length && { references: pictures }),
    ...(videos.length && { reference_videos: videos }),
    ...(sounds.length && { reference_audio: sounds }),
    ...(name && { name }),
  };
}

/**
 * Takes either a request or an answer that already explains why there is none, so the results of
 * `withCamera` and `shotRequest` can be passed in directly. An answer is thrown as it is; a
 * request still has to pass `checkVideoOptions`, where a result means refusal. Past the throw it
 * can only be a request, which the cast tells the compiler.
 */
function checked(request: VideoRequest | { answer: string }): VideoRequest {
  const refused = 'answer' in request ? request : checkVideoOptions(request);
  if (refused) throw new Refusal(refused.answer);
  return request as VideoRequest;
}

export const clipTools = (make: Make, price: string, reperformances: Reperformances) => [
  tool({
    name: 'video.generate',
    teaches: `Have a clip made that looks filmed: a place, a product, a person doing one thing. One camera, one action, no cuts: cut in the film instead. Titles, charts and interfaces are better made in the film itself, where they stay sharp and can be changed. It takes about a minute for 15 seconds. Tessel 1 makes up to 30 s at once, 15 with references, and up to ${longestClip} as one unbroken take of several pieces: tell it in segments, each saying only what happens in its stretch, from exactly where the one before ends; each piece costs one generation. One prompt for so long a clip pays nothing and answers how to split it. continue_from lengthens a clip that is there; finish_2k makes one of yours again at 2k. reference_video puts another person in the place of somebody who was filmed: plan it, look at the pieces, then call with reperform_job. ${price}`,
    looksOnly: false,
    costs: true,
    input: {
      prompt: prompt.optional().describe('What the clip shows; a long one is told in segments'),
      duration: z
        .number()
        .min(0.92)
        .max(longestClip)
        .optional()
        .describe('Seconds, 5 unless said; Tessel 1 takes whole ones from 5 on. With continue_from: those to add'),
      segments: z
        .array(
          z.object({
            prompt,
            duration: z.int().min(5).max(longestPiece).describe('At most 13 for a silent one that is not the last'),
            audio: file
              .optional()
              .describe('Recording of at most 11.5 s that is spoken in it; needs the speaker’s photo in references'),
          }),
        )
        .min(1)
        .max(mostSegments)
        .optional(),
      continue_from: file.optional().describe('Video of the project that is lengthened'),
      finish_2k: file.optional().describe('Clip that this tool has made; nothing else is used with it'),
      camera: oneOf(cameraMoves)
        .optional()
        .describe('A move that the model is known to carry out; a long clip takes only static'),
      language: z.string().max(40).optional().describe('What is spoken in a long clip, in English: "Portuguese"'),
      ...options,
      ...reperformInput,
    },
    async use({ camera, prompt: words, ...asked }, call) {
      // `finish_2k` goes first: with it, the re-performance fields are passed by. Otherwise either
      // field sends the call down the other path, with `camera` still in it so that the clash with
      // a filmed person's own camera can be refused there.
      if (asked.finish_2k === undefined && (asked.reference_video ?? asked.reperform_job) !== undefined)
        return callReperform({ ...asked, camera, prompt: words }, call, { make, reperformances });
      const wish = withoutReperform(asked);
      // A request needs a prompt even where the agent gave none. The first segment's words serve
      // for a long clip, and the path of the clip for a copy, so {finish_2k: "a.mp4"} is ordered
      // with the prompt "a.mp4".
      const text = words ?? wish.segments?.[0]?.prompt ?? wish.finish_2k;
      if (text === undefined) throw new Refusal('Give a prompt, or segments.');
      const { finish_2k: larger, name } = wish;
      if (larger !== undefined) {
        // Called for its refusal alone: the result is dropped, and the order below carries no
        // camera. Without this line a camera given with a copy would be ignored in silence.
        if (camera !== undefined) checked(withCamera({ kind: 'video', prompt: text, finish_2k: larger, camera }));
        // Built by hand and not through `requestOf`, so model, references, seed and the other
        // options do not travel with a copy; the name does.
        return make(call, 'make a clip again at 2k', {
          ...{ kind: 'video', prompt: text, finish_2k: larger },
          ...(name && { name }),
        });
      }
      // `prompt` follows the spread, so the text chosen above is the one that `withCamera` works
      // on. Segments, duration and `continue_from` arrive through the `rest` of `requestOf`.
      return make(call, 'make a clip', checked(withCamera({ ...requestOf(wish), prompt: text, camera })));
    },
  }),
  tool({
    name: 'shot.make',
    teaches: `Have one take made with a camera move and a look that the model is known to carry out, in words that were tested. For anything longer, or told in stretches, take video.generate. ${price}`,
    looksOnly: false,
    costs: true,
    input: {
      prompt,
      duration: z
        .number()
        .min(0.92)
        .max(longestPiece)
        .default(5)
        .describe('Seconds; Tessel 1 takes whole ones from 5 on'),
      camera: oneOf(cameraMoves).optional(),
      camera_target: z
        .string()
        .max(200)
        .optional()
        .describe(`For ${targetMoves.join(' and ')}: where the whip lands, what the zoom closes on`),
      look: oneOf(looks).optional(),
      ...options,
    },
    // `prompt_enhancement` is taken out of `wish`, so `requestOf` sees none and `shotRequest` gets
    // the agent's own choice, undefined included. A shot that names no mode is sent with
    // "disabled".
    async use({ camera, camera_target, look, prompt_enhancement, ...wish }, call) {
      const { model, prompt: words } = wish;
      const sent = checked(shotRequest({ ...requestOf(wish), camera, camera_target, look, prompt_enhancement }));
      const answer = await make(call, 'make a shot', sent);
      // Path of the first file, or a falsy value when the answer is plain text, has no `files` or
      // lists none; then no note is written.
      const made = typeof answer === 'object' && 'files' in answer && (answer.files as ProjectPath[])[0];
      // Keeps the agent's words and choices beside the request as sent, whose prompt has the
      // camera and look written into it.
      const note = { shot: { prompt: words, model, camera, camera_target, look }, sent };
      // A shot does without its note.
      if (made) await writeShotNote(call.project, made, note).catch(() => undefined);
      return answer;
    },
  }),
];
