/*
 * Defines the tool that has an avatar speak one script or a list of them. The zod input is checked
 * first, then the choice of avatar options is judged as a whole, and only then does a request go
 * to `make` or `makeEach`, which the caller supplies. Nothing is made or priced here; this code
 * shapes the requests and picks the path.
 */
import { avatarEngineIds, avatarRefusal, deliveries } from '@vantora/studio-contracts/making/avatarWish.ts';
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { z } from 'zod';
import { type ToolAnswer, type ToolCall, tool } from '../tool.ts';

interface Making {
  make: (call: ToolCall, action: string, request: AvatarRequest) => Promise<ToolAnswer>;
  /**
   * Takes the whole list in one call, so that a list can be one question to the person; its
   * results come back in an array that the tool hands on as `videos`.
   */
  makeEach: (call: ToolCall, action: string, requests: readonly AvatarRequest[]) => Promise<object[]>;
}

const script = z.string().trim().min(1).max(5000);
/**
 * Serves for ids and also for the gesture and word of `enhance`, so those too must have 1 to 200
 * characters.
 */
const id = z.string().min(1).max(200);

export const presenterTool = ({ make, makeEach }: Making, price: string) =>
  tool({
    name: 'avatar.generateVideo',
    teaches: `Have an avatar speak a script to the camera; it takes minutes. For a person who explains or greets: a few sentences, then pictures of what they speak of, with their voice going on. Write as people talk; <break time="0.5s"/> is a pause. A list of scripts gives a video of each. \`remove_background\` leaves them free, to stand before the film’s own ground. ${price}`,
    looksOnly: false,
    costs: true,
    input: {
      script: z.union([script, z.array(script).min(1).max(12)]),
      avatar_group_id: id.optional().describe('From media.find'),
      avatar_id: id.optional().describe('One look of an avatar; without it the one that fits best speaks'),
      voice_id: id.optional().describe('From media.find; the avatar’s own without it'),
      aspect_ratio: z.enum(['16:9', '9:16', '1:1']).default('16:9'),
      resolution: z.enum(['720p', '1080p']).optional(),
      engine: z.enum(avatarEngineIds).optional(),
      speed: z.number().min(0.5).max(2).optional(),
      remove_background: z.boolean().optional(),
      motion_prompt: z.string().trim().min(1).max(500).optional().describe('Orrery 6 alone: how they move'),
      motion_expressiveness: z.enum(['less', 'more']).optional().describe('Orrery 6 alone'),
      enhance: z
        .object({
          style: z.enum(deliveries),
          gestures: z
            .array(z.object({ gesture: id.describe('nod, smile, open hands, point, count …'), word: id }))
            .max(40)
            .optional(),
        })
        .optional()
        .describe('Orrery 6 alone: how the script is said, and the words that carry a gesture'),
    },
    async use({ script: given, ...wish }, call) {
      // The script is split off before this check, so `wish` holds the options alone and one
      // verdict covers every script of a list. It comes before `make` and `makeEach`, so a refused
      // combination starts nothing.
      const refused = avatarRefusal(wish, await flagOn('desktop-orrery-6'));
      if (refused !== null) throw new Refusal(refused);
      const action = 'make a video with a presenter';
      // `wish` has no `prompt` of its own, since the script was taken out of it; each script
      // becomes the prompt of a request that otherwise shares the same options.
      const asked = (prompt: string): AvatarRequest => ({ kind: 'avatar', ...wish, prompt });
      // A list with a single script doesn't come this way: ['Hello'] still answers with a `videos`
      // array of one, while 'Hello' gives the plain answer of `make`.
      if (typeof given === 'string') return make(call, action, asked(given));
      return { videos: await makeEach(call, action, given.map(asked)) };
    },
  });
