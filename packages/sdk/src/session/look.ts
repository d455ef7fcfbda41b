import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { editComposition } from './compositionSession.ts';

/** Gives a composition one of the looks that it offers, with that look's own typeface and accent. */
export function setCompositionLook(html: string, look: string): string {
  return editComposition(html, (session) => {
    const offered = session.getVariableDeclarations().find(({ id }) => id === 'look');
    if (offered?.type !== 'enum' || !offered.options?.some(({ value }) => value === look))
      throw new Refusal('That look is not available in this composition.');
    for (const [id, value] of Object.entries({ look, type: 'look', accent: '' })) session.setVariableValue(id, value);
  });
}
