import type { PromptMoment } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';

/** What a prompt keeps of a moment. Optional fields that are missing stay away: a prompt is stored as text. */
export function promptMomentOf({
  bundle,
  clip,
  formatSkill,
  id,
  mechanic,
  name = id,
  role,
  seconds,
  still,
  x,
}: Moment): PromptMoment {
  return {
    id,
    name,
    ...(clip && { clip }),
    ...(still && { still }),
    ...(role && { role }),
    ...(seconds && { seconds }),
    ...(x && { by: `@${x.handle}` }),
    ...(bundle && { bundle }),
    ...(formatSkill && { formatSkill }),
    ...(mechanic && { mechanic }),
  };
}
