/*
 * Lets a person choose a look from the app's own, from those read off websites, or from a font and
 * colour of their own, with a preview beside it. The choice is held here and reaches the caller
 * through onUse alone; closing drops it. What is hovered covers the choice in the preview but
 * never changes it. The custom look is kept apart from the choice, so trying other looks does not
 * lose it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState } from 'react';
import { CustomLookFields } from './CustomLookFields.tsx';
import { LookGrid } from './LookGrid.tsx';
import { LookStillPreview } from './LookStillPreview.tsx';
import type { CustomLook, LookChoice, PickedLook } from './pickedLook.ts';
import { WebsiteLookForm } from './WebsiteLookForm.tsx';

type Way = 'looks' | 'site' | 'custom';

export interface LookPickerDialogProps {
  /** The app's own; the first is taken where nothing else was chosen before. */
  looks: readonly [PickedLook, ...PickedLook[]];
  /** Of websites that were read so far. */
  found: readonly PickedLook[];
  /** Another website was read. */
  onFound: () => void;
  /** The id of the look to begin with. */
  first?: string | undefined;
  /** The person's own font and colour from before. */
  held: CustomLook | null;
  /** A website to be read. */
  site?: string | undefined;
  onUse: (choice: LookChoice) => void;
  onClose: () => void;
}

/** For captions that stand in the picture, partly behind who speaks: their font and colours. */
export function LookPickerDialog(props: LookPickerDialogProps) {
  const { first, held, looks, onClose, onFound, onUse, site } = props;
  // Begins as a copy of the prop; websites read while the dialog is open are added here, and later
  // values of the prop are not taken over.
  const [found, setFound] = useState(props.found);
  const all = [...looks, ...found];
  // An id that matches nothing falls back to the app's first look, which the tuple type says is
  // there.
  const start = all.find(({ id }) => id === first) ?? looks[0];
  const [custom, setCustom] = useState<CustomLook>(held ?? { family: start.family, color: start.color });
  // A named first look goes before the person's held font and colour; those are the starting
  // choice just where no look is named.
  const [choice, setChoice] = useState<LookChoice>(
    held && !first ? { kind: 'custom', ...held } : { kind: 'look', look: start },
  );
  const [hovered, setHovered] = useState<PickedLook | null>(null);
  // The opening tab follows the same order: held values without a named look open "custom", then a
  // website to read opens "site", and otherwise the looks are listed.
  const [way, setWay] = useState<Way>(held && !first ? 'custom' : site ? 'site' : 'looks');
  const shown = hovered ?? (choice.kind === 'look' ? choice.look : choice);
  // A custom choice carries a family and a color but no name, which tells the two kinds apart.
  const name = 'name' in shown ? shown.name : 'Your own';

  // Hover is cleared so that the preview shows the pick itself and not the tile last pointed at.
  const pickLook = (look: PickedLook) => {
    setChoice({ kind: 'look', look });
    setHovered(null);
  };
  // Stored twice: custom outlives a later pick from the grid, while choice is what the button
  // would hand over now.
  const pickCustom = (look: CustomLook) => {
    setCustom(look);
    setChoice({ kind: 'custom', ...look });
    setHovered(null);
  };

  return (
    <Dialog
      open
      onOpenChange={(open) => !open && onClose()}
      title="Pick a look"
      description="Type and colors for your 3D captions. You can switch looks after it's made."
      className="relative grid w-[1040px] grid-cols-[1.32fr_1fr] grid-rows-[auto_auto_1fr_auto] gap-x-6 [&>*]:col-start-2 [&>h2]:row-start-1"
      actions={
        <>
          <Button kind="plain" size="home" onClick={onClose}>
            Cancel
          </Button>
          <Button kind="go" size="home" icon={<Icon name="check" />} onClick={() => onUse(choice)}>
            {choice.kind === 'look' ? `Use ${choice.look.name}` : 'Use custom look'}
          </Button>
        </>
      }
    >
      <IconButton label="Close" onClick={onClose} className="absolute top-4 right-4">
        <Icon name="close" />
      </IconButton>
      <section aria-label="Preview" className="col-start-1! row-span-4 row-start-1">
        <LookStillPreview family={shown.family} color={shown.color} />
        <p className="mt-2.5 flex gap-3 text-read">
          <b className="min-w-0 truncate font-strong">{name}</b>
          {'site' in shown && shown.site?.note && (
            <span className="min-w-0 truncate text-tool text-ink-2">{shown.site.note}</span>
          )}
          <span className="flex min-w-0 flex-1 items-center justify-end gap-1.5 text-tool text-ink-3">
            <Icon name="laptop" size={14} className="flex-none" />
            <span className="truncate">Landscape or vertical video, waist up or wider</span>
          </span>
        </p>
      </section>
      <div className="mt-2.5 flex min-h-0 flex-col">
        <TabList
          label="Ways to pick"
          value={way}
          onChange={(next) => {
            setWay(next);
            // Opening this tab already chooses the custom look. Going back to another tab leaves
            // it chosen, with no tile marked, until a look is picked.
            if (next === 'custom') pickCustom(custom);
          }}
          className="mb-3 -ml-[9px]"
        >
          <Tab value="looks">Looks</Tab>
          <Tab value="site">From a website</Tab>
          <Tab value="custom">Your own</Tab>
        </TabList>
        {way === 'custom' ? (
          <CustomLookFields look={custom} onPick={pickCustom} />
        ) : (
          <>
            {way === 'site' && (
              <WebsiteLookForm
                first={site}
                onFound={(look) => {
                  // The newest comes first, and a website read again replaces its old entry: with
                  // a and b found, a new b gives b, a. Tiles are keyed by id, so a second copy
                  // would clash.
                  setFound([look, ...found.filter(({ id }) => id !== look.id)]);
                  pickLook(look);
                  onFound();
                }}
              />
            )}
            <LookGrid
              looks={way === 'site' ? found : all}
              chosen={choice.kind === 'look' ? choice.look.id : undefined}
              onPick={pickLook}
              onHover={setHovered}
            />
          </>
        )}
      </div>
    </Dialog>
  );
}
