/*
 * A font picker and a colour wheel edit one look that the caller holds. Each pick hands back a
 * whole new look with the other half unchanged, so nothing is kept here.
 */
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import { useFonts } from '../../stage/useFonts.ts';
import type { CustomLook } from './pickedLook.ts';

export function CustomLookFields({ look, onPick }: { look: CustomLook; onPick: (look: CustomLook) => void }) {
  // isOnComputer is taken out so that the spread below does not pass it to FontPicker; read waits
  // until the picker is opened.
  const { isOnComputer: _, read, ...fonts } = useFonts();
  return (
    <div className="flex flex-col gap-4 text-tool">
      <div className="flex flex-col gap-1.5">
        <span className="text-ink-2">Font</span>
        <FontPicker
          {...fonts}
          wide
          family={look.family}
          downloading={null}
          onOpen={() => void read()}
          onPick={(family) => onPick({ ...look, family })}
        />
      </div>
      <div className="flex flex-col gap-1.5">
        <span className="text-ink-2">Color</span>
        <ColorWheel color={look.color} onChange={(color) => onPick({ ...look, color })} />
      </div>
    </div>
  );
}
