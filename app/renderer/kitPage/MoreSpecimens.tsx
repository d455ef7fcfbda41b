/*
 * Shows text entry, tabs, a menu, links, a list reordered by dragging, version marks and toasts in
 * one section. The main component holds the committed name, the menu tick and the open tab, and
 * passes each to its control with the matching setter. Dragging and renaming are split into their
 * own components, so their state changes redraw only themselves and share nothing with the rest.
 * Nothing is stored outside the components, so a remount brings back the starting values.
 */
import { useState } from 'react';
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { TabPanel } from '@vantora/kit/controls/TabPanel.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { KitsLoading } from '@vantora/kit/panels/KitsLoading.tsx';
import { NoticeToast } from '@vantora/kit/panels/NoticeToast.tsx';
import { ListRow } from '@vantora/kit/pieces/ListRow.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { dragAlong } from '@vantora/kit/surfaces/dragAlong.ts';
import { VersionChip } from '@vantora/kit/versions/VersionChip.tsx';
import { VersionNameField } from '@vantora/kit/versions/VersionNameField.tsx';
import { pictures } from './samplePictures.ts';
import { Section } from './Specimens.tsx';

/**
 * Both toasts take this as their dismiss handler, so a dismissal removes nothing from this
 * component and they stay rendered.
 */
const nothing = () => {};

export function MoreSpecimens() {
  // Changes when the input commits, not through a handler for each keystroke. The description
  // below takes a defaultValue instead, so its text is never held in this component.
  const [name, setName] = useState('Holm, winter cut');
  // Drives the tick in the menu and nothing else: no waveform is shown or hidden by it.
  const [shown, setShown] = useState(true);
  // Must equal the value of one tab and one panel. 'words' and 'sound' are each written twice
  // below, once on the Tab and once on its TabPanel, and the pairs have to be renamed together.
  const [tab, setTab] = useState('words');
  return (
    <Section
      title="Writing, order and versions"
      words="What is typed is saved whole; what is moved says where it lands."
    >
      <div className="grid grid-cols-2 gap-5">
        <div className="flex flex-col items-start gap-3">
          <CommitInput label="Name" className="w-full" value={name} onCommit={setName} />
          <TextArea label="Description" className="w-full" defaultValue="A ferry leaves at dawn." />
          <TabList
            label="Details"
            value={tab}
            onChange={setTab}
            panels={
              <>
                <TabPanel value="words" className="py-2">
                  214 words
                </TabPanel>
                <TabPanel value="sound" className="py-2">
                  2 tracks
                </TabPanel>
              </>
            }
          >
            <Tab value="words">Words</Tab>
            <Tab value="sound">Sound</Tab>
          </TabList>
          <DropdownMenu aria-label="View" trigger={<Button kind="line">View</Button>}>
            <MenuGroup label="Show">
              <CheckboxMenuItem checked={shown} onCheckedChange={setShown}>
                Waveforms
              </CheckboxMenuItem>
            </MenuGroup>
          </DropdownMenu>
          <ExternalLinkButton href="https://example.com">Open the page</ExternalLinkButton>
          <p>
            More in <TextLink href="https://example.com">the notes</TextLink>.
          </p>
        </div>
        <div className="flex flex-col gap-3">
          <Order />
          <PictureTile src={pictures.sea} className="aspect-16/9">
            <VersionChip version={{ name: 'Winter', color: '#62d2f2' }} size="1920 × 1080" />
          </PictureTile>
          <Rename />
          <NoticeToast tone="info" message="Copied" onDismiss={nothing} />
          <NoticeToast tone="error" message="The clip could not be read. Choose another file." onDismiss={nothing} />
        </div>
      </div>
      <div className="mt-4">
        <KitsLoading />
      </div>
    </Section>
  );
}

/**
 * A list whose rows are moved by their handle. The label serves as the React key and as the
 * identity in the move, so labels must be unique: with two equal ones, the filter would drop both
 * and put back one.
 */
function Order() {
  const [rows, setRows] = useState(['Opening', 'The crossing', 'Arrival']);
  // The dragged row is taken out first, so the position counts among the rows that remain. Moving
  // Opening to position 2 leaves The crossing and Arrival, then inserts at the end: The crossing,
  // Arrival, Opening. The callback closes over the rows as they were rendered at the press, so
  // each call works from that order and not from an earlier step of the same drag. The touch-none
  // class keeps the browser from taking a touch on the handle as a scroll.
  return (
    <div>
      {rows.map((row) => (
        <ListRow key={row} data-drag-row className="data-dragging:bg-press">
          <span
            className="cursor-grab touch-none"
            onPointerDown={(press) =>
              dragAlong(press, 'y', (position) =>
                setRows(rows.filter((other) => other !== row).toSpliced(position, 0, row)),
              )
            }
          >
            <Icon name="list" size={14} />
          </span>
          {row}
        </ListRow>
      ))}
    </div>
  );
}

function Rename() {
  const [renaming, setRenaming] = useState(false);
  // Written on every onDraft and also read by the button label, so the label shows the latest text
  // once the field closes.
  const [draft, setDraft] = useState('Winter');
  // Both state hooks must stay above this return, because React needs the same hooks in the same
  // order on every render.
  if (!renaming) return <Button onClick={() => setRenaming(true)}>Rename “{draft}”</Button>;
  return (
    <span role="tablist" aria-label="Versions">
      <VersionNameField
        id="winter"
        draft={draft}
        selected
        onDraft={setDraft}
        onCommit={() => setRenaming(false)}
        onCancel={() => setRenaming(false)}
      />
    </span>
  );
}
