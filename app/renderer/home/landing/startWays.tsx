import IconBulb from '@tabler/icons-react/icons/IconBulb';
import IconVideo from '@tabler/icons-react/icons/IconVideo';
import type { ComponentType, ReactNode } from 'react';
import { takeDroppedFiles } from '../../composer/draft/droppedFiles.ts';
import { droppedTokens } from '../../composer/prompt/promptDrops.ts';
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
];
