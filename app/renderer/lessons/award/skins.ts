import { GUIDE_SKINS, type GuideLook } from '@vantora/studio-contracts/appearance.ts';
import type { LessonPath } from '../lessonPath.ts';

type Skin = GuideLook['skin'];

/** Zibbo's coats, in the order in which they are earned. The last one is no secret to whoever has it. */
export const skinNames: Record<Skin, string> = {
  stock: 'Mint',
  pearl: 'Pearl',
  carbon: 'Carbon',
  velk: 'Velk',
  holo: 'Holo',
  leonida: 'Leonida',
};

const ofStages: readonly Skin[] = ['pearl', 'carbon', 'velk', 'holo'];

export const skinOfStage = (place: number): Skin | undefined => ofStages[place];

/** The coats that the person has. One that they wear is theirs, also before the lessons are read. */
export function earnedSkins(path: LessonPath | undefined, worn: Skin): readonly Skin[] {
  return GUIDE_SKINS.filter((skin) => {
    if (skin === 'stock' || skin === worn) return true;
    if (skin === 'leonida') return path?.certification?.done;
    return path?.stages[ofStages.indexOf(skin)]?.earned;
  });
}

/** How a coat is earned. */
export function earnLine(path: LessonPath | undefined, skin: Skin): string {
  const stage = path?.stages[ofStages.indexOf(skin)];
  return stage ? `Finish “${stage.name}”` : 'Comes with more lessons';
}
