import IconBulb from '@tabler/icons-react/icons/IconBulb';
import IconRefresh from '@tabler/icons-react/icons/IconRefresh';
import IconVideo from '@tabler/icons-react/icons/IconVideo';
import type { ComponentType, ReactNode } from 'react';
import { takeDroppedFiles } from '../../composer/draft/droppedFiles.ts';
import { droppedTokens } from '../../composer/prompt/promptDrops.ts';
import { later } from '../../frame/screens/later.tsx';
import { RecordingPanel } from '../recording/RecordingPanel.tsx';
import { takeRecordings } from '../recording/recordingStart.ts';
import { RiffPanel } from '../start/RiffPanel.tsx';
import { addTokens } from '../start/startStore.ts';

interface StartWay {
  /** Also its name in counts. */
  id: string;
  /** Read after "Start from". */
  label: string;
  /** What its panel is called for whoever has it read aloud. */
  name: string;
  icon: ReactNode;
  /** Fills the column on the left. */
  Panel: ComponentType;
  /** Fills the column on the right in the place of the person's films, while `useStart` says that it has something to show. */
  Side?: ComponentType;
  /** For files that are dropped on Home, beside the panel. */
  takeDrop: (data: DataTransfer) => void;
}

/** The first is where everybody begins. */
export const startWays: StartWay[] = [
  {
    id: 'riff',
    label: 'an idea',
    name: 'Riff on inspiration',
    icon: <IconBulb aria-hidden size={16} stroke={1.75} />,
    Panel: RiffPanel,
    takeDrop: (data) => void droppedTokens(data, null).then(addTokens),
  },
  {
    id: 'script',
    label: 'a recording',
    name: 'Edit a recording',
    icon: <IconVideo aria-hidden size={16} stroke={1.75} />,
    Panel: RecordingPanel,
    takeDrop: (data) => takeDroppedFiles(data, (files) => takeRecordings(files, 'drop')),
  },
  {
    id: 'reference',
    label: 'a video you like',
    name: 'Follow a video',
    icon: <IconRefresh aria-hidden size={16} stroke={1.75} />,
    Panel: later(async () => (await import('../reference/ReferencePanel.tsx')).ReferencePanel),
    Side: later(async () => (await import('../reference/ReferenceSide.tsx')).ReferenceSide),
    takeDrop: (data) =>
      takeDroppedFiles(
        data,
        (files) => void import('../reference/setupStore.ts').then(({ takeDropped }) => takeDropped(files)),
      ),
  },
];
