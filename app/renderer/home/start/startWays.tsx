import IconBulb from '@tabler/icons-react/icons/IconBulb';
import IconVideo from '@tabler/icons-react/icons/IconVideo';
import type { ComponentType, ReactNode } from 'react';
import { IdeaPanel } from './IdeaPanel.tsx';
import { RecordingPanel } from './RecordingPanel.tsx';

interface StartWay {
  id: string;
  /** Read after "Start from". */
  label: string;
  icon: ReactNode;
  /** Fills the column on the left. */
  panel: ComponentType;
  /** Asks the system for files, which a browser tab cannot. */
  needsWindow?: boolean;
}

const ways: StartWay[] = [
  { id: 'idea', label: 'an idea', icon: <IconBulb size={16} stroke={1.75} />, panel: IdeaPanel },
  {
    id: 'recording',
    label: 'a recording',
    icon: <IconVideo size={16} stroke={1.75} />,
    panel: RecordingPanel,
    needsWindow: true,
  },
];

export function startWays(): StartWay[] {
  return ways.filter(({ needsWindow }) => !needsWindow || 'chooseFiles' in desktop.projects);
}
