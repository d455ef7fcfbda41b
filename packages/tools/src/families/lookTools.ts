/*
 * Lets an agent see the film: one tool draws a single second, the other a row of frames between
 * two. Both borrow a page through `previews.look`, bring the wished times into the film with
 * `clearlyIn`, and take pictures from that page while the callback runs. The answer is the picture
 * followed by a line of text. Wishes that cannot be met, such as a selector that shows nothing,
 * end in a refusal that says what to do.
 */
import { showSeconds } from '@vantora/runs/prompt/numbers.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';
import { makeStrip, picturePart } from '../preview/filmStrip.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
import type { AgentPreviews } from '../preview/agentPreviews.ts';
import { cropAround } from '../preview/crop.ts';

/**
 * Only the lower end is checked here, as the length of the film is known once a page is open.
 */
const seconds = z.number().min(0).describe('Second of the film');

/** Seeing the film as the person sees it. */
export function buildLookTools(previews: AgentPreviews): ToolFamily {
  return {
    about:
      'You cannot judge a film from its code. preview.frame shows the picture of any second, preview.strip how it moves: look after each change that can be seen, and before you say that it is done.',
    tools: [
      tool({
        name: 'preview.frame',
        teaches:
          'See the film at one second, drawn from the files as they are now. Look at the moment when things have arrived and stand still, not at the first frame of a scene, which is often empty on purpose. `selector` gives a close-up at full size: take it for small type, edges and overlaps. Check: does anything touch or leave the frame, is the text readable in the time it has, is there one clear thing to look at?',
        teachesOutside:
          'See the video: the frame at a time (seconds) as a PNG, 960 px wide, rendered from the project on disk now. Use it to check what is on screen, before and after an edit. Take a moment at which things have arrived and stand still; `selector` gives a close-up.',
        input: {
          time: seconds,
          selector: z.string().min(1).max(1000).optional().describe('CSS selector of what to see close up'),
        },
        use: ({ time, selector }, { caller, project, signal }) =>
          previews.look(project, signal, async ({ page, width, height }) => {
            // Used for the box, the picture and the words alike, so that all three speak of the
            // same moment.
            const at = clearlyIn(time, page.seconds);
            // Asks for one selector and takes the first box. No selector, or no box in the answer,
            // leaves null, and the next line tells the two apart: only a selector without a box is
            // refused.
            const [box = null] = selector === undefined ? [] : await page.boxesAt(at, [selector]);
            if (selector !== undefined && !box)
              throw new Refusal(
                `Nothing that ${JSON.stringify(selector)} finds is seen at ${showSeconds(at)}. preview.inspect tells when it is.`,
              );
            // Null without a box, and then the whole frame is taken. The size of the film goes
            // along for the crop.
            const clip = box && cropAround(box, { width, height });
            const picture = await page.pictureAt(at, { quality: 90, ...(clip && { clip }) });
            const what = `${showSeconds(at)} of ${showSeconds(page.seconds)}, film ${width}x${height}`;
            // A call with a `caller` gets JSON with the project and the time as it was asked, and
            // a PNG; others get a readable line with the moment really shown, and a JPEG.
            const text = caller ? JSON.stringify({ projectId: projectIdOf(project), time }) : what;
            // A close-up is given 1280 where a whole frame has 960.
            return {
              parts: [await picturePart(picture, clip ? 1280 : 960, caller ? 'png' : 'jpeg'), { type: 'text', text }],
            };
          }),
      }),
      tool({
        name: 'preview.strip',
        teaches:
          'See how the film moves: frames between two seconds, side by side, each with its time. For the whole film leave `from` and `to` out: rhythm, empty stretches and repeated layouts show at a glance. For one entrance or cut take half a second to two seconds around it: things should start fast and settle softly, one after the other, and never jump.',
        input: {
          from: seconds.optional(),
          to: seconds.optional(),
          frames: z.int().min(2).max(20).default(9).describe('How many frames'),
        },
        use: ({ from = 0, to, frames }, { project, signal }) =>
          previews.look(project, signal, async ({ page, width, height }) => {
            // Without `to` the strip runs to the end of the film.
            const end = clearlyIn(to ?? page.seconds, page.seconds);
            const start = clearlyIn(from, page.seconds);
            // Compared after both ends were brought into the film. Equal ends are refused too,
            // since every frame would show the same moment.
            if (start >= end) throw new Refusal('`from` must lie before `to`, and within the film.');
            // Evenly spaced with both ends included: 5 frames from 2 to 4 fall on 2, 2.5, 3, 3.5
            // and 4. The schema's minimum of 2 frames keeps the divisor above zero.
            const moments = Array.from(
              { length: frames },
              (_, index) => start + ((end - start) * index) / (frames - 1),
            );
            const pictures = [];
            // One after the other, because all pictures come from the same page, which is asked
            // for one moment at a time.
            for (const at of moments) {
              // A stop takes effect between two pictures instead of after the whole strip.
              signal.throwIfAborted();
              pictures.push({ label: showSeconds(at), picture: await page.pictureAt(at) });
            }
            return {
              parts: [
                await makeStrip(pictures, { width, height }),
                { type: 'text', text: `${frames} frames from ${showSeconds(start)} to ${showSeconds(end)}` },
              ],
            };
          }),
      }),
    ],
  };
}
