import { cssText } from '@vantora/core/source/fontFaces.ts';
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useFilm } from '../studio/FilmContext.ts';
import { readTextStyle } from '../studio/layers/textStyle.ts';
import { useFonts } from './useFonts.ts';

/** The wheel tells every step of the hand; one step of the history is enough. Milliseconds. */
const COLOUR_REST = 400;

/** Shown while they change, written when the hand lets go. */
export function TextLooks({ selection }: { selection: DomEditSelection }) {
  const { drafts, edits, saves } = useFilm();
  const fonts = useFonts();
  const fetched = useStore(edits.installingFont, ({ wish }) => (wish?.of === selection.handle ? wish.family : null));
  const [tried, setTried] = useState({ over: selection, styles: {} });
  const { family, size, colorHex } = readTextStyle({
    ...selection.computedStyles,
    ...(tried.over === selection && tried.styles),
  });
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);

  async function save() {
    clearTimeout(resting.current);
    if ((await drafts.saveOn(selection)).status !== 'saved') setTried({ over: selection, styles: {} });
  }
  // A colour that was chosen a moment ago is neither lost with the tools nor passed over by an undo.
  const saveRest = useEffectEvent(save);
  useEffect(() => {
    const stop = saves.beforeSettling(() => saveRest());
    return () => {
      stop();
      void saveRest();
    };
  }, [saves]);

  function show(property: string, value: string) {
    setTried((now) => ({ over: selection, styles: { ...(now.over === selection && now.styles), [property]: value } }));
    drafts.preview(selection, property, value);
  }
  function write(property: string, value: string) {
    show(property, value);
    void save();
  }

  return (
    <>
      <FontPicker
        {...fonts}
        compact
        family={family || 'Font'}
        downloading={fetched}
        onOpen={() => void fonts.read()}
        onPick={(name, download) =>
          download ? void edits.installElementFont(selection, name) : write('font-family', cssText(name))
        }
      />
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
      <NumberField
        label="Size"
        value={size}
        min={4}
        max={2_000}
        onPreview={(wanted) => show('font-size', `${wanted}px`)}
        onCommit={(wanted) => write('font-size', `${wanted}px`)}
        className="bg-transparent"
      />
      <Popover
        aria-label="Text colour"
        trigger={
          <IconButton size="tool" label="Text colour">
            <i className="size-[13px] rounded-full ring-[1.5px] ring-line-control" style={{ background: colorHex }} />
          </IconButton>
        }
      >
        <ColorWheel
          color={colorHex}
          onChange={(chosen) => {
            show('color', chosen);
            clearTimeout(resting.current);
            resting.current = setTimeout(() => void save(), COLOUR_REST);
          }}
        />
      </Popover>
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
    </>
  );
}
