/*
 * Turns a brand kit into the list of sections that the kit's page draws, each with an id, a title
 * and a body, and some with a count and editing controls. Logo, colours, type and pictures are
 * there for every kit, while the rest pass a condition first. The counts and the editing controls
 * read different lists, since the controls offer removed items for return. The list is built anew
 * from the kit on each call and keeps no state.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { ReactNode } from 'react';
import {
  allColors,
  allMarks,
  allTextStyles,
  contextFiles,
  kitColors,
  kitFiles,
  kitMarks,
  kitRules,
  kitSounds,
  markId,
  notRemoved,
  readable,
  screenshots,
} from '../kitRecord.ts';
import { KitAddControls } from '../sections/AddControls.tsx';
import { KitColors } from '../sections/KitColors.tsx';
import { KitContextSection } from '../sections/KitContextSection.tsx';
import { KitFiles, KitSounds, otherFiles } from '../sections/KitFiles.tsx';
import { KitLogos, nameOfMark } from '../sections/KitLogos.tsx';
import { KitPictureGroups, pictureGroups } from '../sections/KitPictures.tsx';
import { kitSystemView } from '../sections/kitSystem.ts';
import { KitSystemSections } from '../sections/KitSystemSections.tsx';
import { KitType } from '../sections/KitType.tsx';
import { KitVoice } from '../sections/KitVoice.tsx';
import type { KitSection } from './KitReader.tsx';
import { RemovedItems } from './sectionParts.tsx';

interface SectionOptions {
  editing: boolean;
  /**
   * Undefined where nobody may put anything in, which hides an empty context section.
   */
  onEdit: (() => void) | undefined;
}

/** What a kit holds, in the order of the page; what few kits have shows where there is some. */
export function kitSections(kit: BrandKit, { editing, onEdit }: SectionOptions): KitSection[] {
  const { components, gradients, grounds, tokens } = kitSystemView(kit);
  // Added up over the groups: groups of 3 and 2 rows give 5.
  const pictures = pictureGroups(kit).reduce((sum, { rows }) => sum + rows.length, 0);
  // Without the removed ones, so two sounds that are both removed count as 0. The section then
  // shows only while editing, says there are none yet, and still offers both under Removed,
  // because its edits get the full kitSounds list.
  const sounds = notRemoved(kit, kitSounds(kit)).length;
  const files = otherFiles(kit).length;
  // RemovedItems picks out of these lists what isRemoved finds, so they have to include removed
  // items, under the same ids that verdicts are set on.
  const styles = allTextStyles(kit).map(({ itemId, role }) => ({ itemId, name: readable(role) }));
  const colors = allColors(kit).map(({ itemId, name }) => ({ itemId, name: readable(name) }));
  const marks = allMarks(kit).map((mark) => ({ itemId: markId(mark), name: nameOfMark(mark) }));
  // False outside editing, which React draws as nothing.
  const edits = (items: readonly { itemId: string; name: string }[], add: ReactNode) =>
    editing && (
      <>
        <RemovedItems kit={kit} items={items} />
        {add}
      </>
    );
  // An array of one or none, to be spread in place so that the order of the page holds. The
  // section's elements are created either way, but a component such as KitVoice doesn't run unless
  // its section is drawn.
  const optional = (isThere: boolean, section: KitSection) => (isThere ? [section] : []);
  const body = { kit, editing };
  return [
    // Where nobody may put anything in, an empty one says nothing.
    ...optional(Boolean(onEdit) || contextFiles(kit).length + kitRules(kit).length > 0, {
      id: 'context',
      title: 'Context',
      pinned: true,
      body: <KitContextSection {...body} onEdit={onEdit} />,
    }),
    {
      id: 'logos',
      title: 'Logo',
      count: kitMarks(kit).length,
      body: <KitLogos {...body} />,
      edits: edits(marks, <KitAddControls category="marks" />),
    },
    {
      id: 'colors',
      title: 'Colours',
      count: kitColors(kit).length,
      body: <KitColors {...body} />,
      edits: edits(colors, <KitAddControls category="colors" />),
    },
    {
      id: 'type',
      title: 'Type',
      body: <KitType {...body} />,
      edits: edits(styles, <KitAddControls category="type" />),
    },
    ...optional(Boolean(kit.doc?.voice), { id: 'voice', title: 'Voice', body: <KitVoice kit={kit} /> }),
    {
      id: 'pictures',
      title: 'Pictures',
      count: pictures,
      body: <KitPictureGroups {...body} />,
      edits: edits(screenshots(kit), <KitAddControls category="surfaces" />),
    },
    ...optional(sounds > 0 || editing, {
      id: 'sounds',
      title: 'Sounds',
      count: sounds,
      body: sounds > 0 ? <KitSounds {...body} /> : <p className="text-read text-ink-3">No sounds yet.</p>,
      edits: edits(kitSounds(kit), <KitAddControls category="audio" />),
    }),
    ...optional(files > 0 || editing, {
      id: 'files',
      title: 'Files',
      count: files,
      body: files > 0 ? <KitFiles {...body} /> : <p className="text-read text-ink-3">No files yet.</p>,
      edits: edits(kitFiles(kit), <KitAddControls category="assets" />),
    }),
    ...optional(grounds.length + gradients.length + tokens.length > 0, {
      id: 'shapes',
      title: 'Shapes',
      heading: 'Backgrounds and shapes',
      body: <KitSystemSections kit={kit} parts={['grounds', 'shapes']} />,
    }),
    ...optional(components.length > 0, {
      id: 'components',
      title: 'Components',
      count: components.length,
      body: <KitSystemSections kit={kit} parts={['components']} />,
    }),
  ];
}
