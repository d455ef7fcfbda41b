/*
 * Builds the body of the request that has a presenter speak. The request is taken apart so that
 * names the service words differently are replaced and purely local ones dropped, while all the
 * rest passes through in `wish`. The look is either named outright or picked by `chooseLook` to
 * suit the film.
 */
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultAspect } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type Look, orientationOf } from './avatarLibrary.ts';
import type { Refused } from '../reply.ts';
import { gesturesOf } from './gestures.ts';

/** The look of an avatar that suits the film. */
export type ChooseLook = (
  group: string,
  how: { aspect: string; engine?: string | undefined },
) => Promise<Look | Refused>;

/** What the service is sent to have a presenter speak. */
export async function avatarBody(
  {
    avatar_group_id: group,
    avatar_id: named,
    avatar_name: _name,
    engine,
    enhance,
    kind: _kind,
    model: _model,
    motion_expressiveness,
    prompt: script,
    ...wish
  }: AvatarRequest,
  chooseLook?: ChooseLook,
): Promise<object> {
  const aspect = wish.aspect_ratio ?? defaultAspect;
  // With an `avatar_id` no look is fetched. Without one, both `group` and `chooseLook` have to be
  // given.
  const look = named === undefined ? await chooseLook!(group!, { aspect, engine }) : null;
  if (look && 'answer' in look) throw new Refusal(look.answer);
  // A portrait look in a 16:9 film differs from `landscape`, so black fills the ground around it.
  // A named avatar brings no orientation and gets no such ground.
  const isOther = look?.preferred_orientation && look.preferred_orientation !== orientationOf(aspect);
  return {
    type: 'avatar',
    avatar_id: look?.id ?? named,
    fit: 'contain',
    ...(isOther && !wish.remove_background && { background: { type: 'color', value: '#000000' } }),
    ...{ ...wish, aspect_ratio: aspect, script },
    ...(wish.remove_background && { output_format: 'webm' }),
    ...(engine && { engine: { type: engine, ...(motion_expressiveness && { motion_expressiveness }) } }),
    ...(enhance && { performance: { style: enhance.style, gestures: gesturesOf(enhance, script) } }),
  };
}
