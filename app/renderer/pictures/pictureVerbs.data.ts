import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';

/** What can be done with a part of a picture. `tab`: in the editor itself. */
export const pictureVerbs: readonly { verb: PictureVerb; label: string; tab: string; icon: IconName }[] = [
  { verb: 'cutOut', label: 'Cut out…', tab: 'Cut out', icon: 'scissors' },
  { verb: 'removeObject', label: 'Erase something…', tab: 'Erase', icon: 'eraser' },
  { verb: 'removeBackground', label: 'Remove background…', tab: 'Background', icon: 'removeBackground' },
];
