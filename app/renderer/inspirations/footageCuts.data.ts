import type { PromptMoment } from '@vantora/studio-contracts/chat/promptReferences.ts';

/** What can be done with somebody's own recording. `news`: it came last, and is marked until the person has looked. */
export const footageCuts: Record<string, { label: string; news?: string }> = {
  formats: { label: 'Formats' },
  'background-removal': { label: 'Background removal', news: 'aroll-background-removal' },
};

/** What a moment of footage shows of them. */
export const cutOf = ({ formatSkill, mechanic }: Pick<PromptMoment, 'formatSkill' | 'mechanic'>): string | undefined =>
  formatSkill ? 'formats' : mechanic === 'background-removal' ? mechanic : undefined;
