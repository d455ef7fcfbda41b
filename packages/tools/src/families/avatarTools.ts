/*
 * Offers one tool that either starts an avatar from footage or asks how an existing one stands. A
 * new avatar goes through `allowed` with its price, while a status request goes straight to the
 * maker. Both ways end in the same kind of result: one with a `state` is handed to `settle`, and
 * anything else becomes a refusal, with a key card first where something is needed.
 */
import type { AvatarMaker } from '@vantora/making/avatars/createAvatar.ts';
import { refuseReference } from '@vantora/making/references/referenceGuard.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import { avatarCost } from '@vantora/studio-contracts/making/prices.data.ts';
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import type { AllowPaid, NoteSpent } from './makingTools.ts';

interface AvatarToolParts {
  avatarMaker: Pick<AvatarMaker, 'create' | 'settle' | 'stateOf'>;
  allowed: AllowPaid;
  canMakeAvatars: (call: Pick<ToolCall, 'job'>) => Promise<boolean>;
  keyCards: KeyCards;
  spent: NoteSpent;
}

/** Shorter than an agent’s patience with a tool. */
const waitMs = 590_000;

/** Presenters that look like somebody whom the person knows. */
export const buildAvatarTools = ({
  allowed,
  avatarMaker,
  canMakeAvatars,
  keyCards,
  spent,
}: AvatarToolParts): ToolFamily => ({
  isOffered: canMakeAvatars,
  tools: [
    tool({
      name: 'avatar.createFromFootage',
      teaches:
        'Make an avatar of somebody from a photo or a recording of them in the project; this costs the person credits. Only when the person asks for it, and the one in it agrees: they do so on a page of Zentrik, to which `consent_url` leads. Give that link to the person, and go on without the avatar; they are told when it can speak. Then avatar.generateVideo takes its `avatar_group_id`. With `avatar_group_id` alone it tells how one stands; `new_link` gives the page again.',
      looksOnly: false,
      costs: true,
      input: {
        footage: z
          .string()
          .min(1)
          .optional()
          .describe('PNG or JPEG photo, or a video, of one person facing the camera'),
        name: z.string().trim().min(1).max(64).optional().describe('How it is listed'),
        start: z.number().min(0).optional().describe('Of a video: the second where its stretch begins'),
        seconds: z.number().min(2).max(300).optional(),
        avatar_group_id: z.string().min(1).max(200).optional(),
        new_link: z.boolean().optional(),
      },
      async use({ avatar_group_id: group, footage, name, new_link: newLink, seconds, start }, call) {
        const { job, project, signal } = call;
        // One figure for both uses below: the price given to `allowed` and the amount noted as
        // spent.
        const credits = avatarCost * planCreditsPerCost;
        // When both are given, the group id wins further down and the footage is ignored.
        if (group === undefined && footage === undefined) throw new Refusal('Give footage, or an avatar_group_id.');
        // Somebody else may be seen in the rest.
        if (start !== undefined && seconds === undefined) throw new Refusal('Give start and seconds together.');
        // With start 12 and seconds 30 the span is 12 to 42; seconds 30 alone gives 0 to 30.
        // Without seconds it stays undefined and no stretch is chosen.
        const span = seconds === undefined ? undefined : { start: start ?? 0, end: (start ?? 0) + seconds };
        const now =
          group === undefined
            ? await allowed(
                project,
                'make an avatar',
                async () => {
                  // The reference check stands before `create`, so footage it refuses throws here
                  // and no avatar is begun or noted as spent. The `!` holds because a missing
                  // group without footage was refused above.
                  await refuseReference(project, footage!);
                  const file = await insideProject(project, footage!);
                  const made = await avatarMaker.create({ file, name: name ?? 'Avatar', span }, signal);
                  // Only a result with a `state` counts as made; an answer that carries a need or
                  // a refusal must not be booked as spending.
                  if ('state' in made) spent(job, { id: randomUUID(), credits, what: 'Avatar', how: name ?? '' });
                  return made;
                },
                credits,
              )
            : await avatarMaker.stateOf(group, { signal, ...(newLink && { newLink }) });
        // `settle` gets `waitMs` as its limit, for a new avatar as well as for one that was only
        // looked up.
        if ('state' in now) return avatarMaker.settle(now, { name, signal, waitMs });
        if (now.need) keyCards.show(job, now.need, { makes: 'avatar' });
        throw new Refusal(now.answer);
      },
    }),
  ],
});
