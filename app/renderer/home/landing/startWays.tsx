import IconBulb from '@tabler/icons-react/icons/IconBulb';
import IconVideo from '@tabler/icons-react/icons/IconVideo';
import type { ComponentType, ReactNode } from 'react';
import { droppedTokens } from '../../composer/prompt/promptDrops.ts';
import { RecordingPanel } from '../recording/RecordingPanel.tsx';
import { takeRecordings } from '../recording/recordingStart.ts';
import { IdeaPanel } from '../start/IdeaPanel.tsx';
import { addTokens } from '../start/startStore.ts';

interface StartWay {
  id: string;
  /** Read after "Start from". */
  label: string;
  icon: ReactNode;
  /** Fills the column on the left. */
  Panel: ComponentType;
  /** For files that are dropped on Home, beside the panel. */
  takeDrop: (data: DataTransfer) => void;
}

/** The first is where everybody begins. */
export const startWays: StartWay[] = [
  {
    id: 'idea',
    label: 'an idea',
    icon: <IconBulb size={16} stroke={1.75} />,
    Panel: IdeaPanel,
    takeDrop: (data) => void droppedTokens(data, null).then(addTokens),
  },
  {
    id: 'recording',
    label: 'a recording',
    icon: <IconVideo size={16} stroke={1.75} />,
    Panel: RecordingPanel,
    takeDrop: ({ files }) => takeRecordings([...files], 'drop'),
  },
];
