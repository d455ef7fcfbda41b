import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useState } from 'react';
import { LeftOutAsk } from '../exports/LeftOutAsk.tsx';
import { RenderOn } from '../exports/RenderOn.tsx';
import { useCloudChoice, type CloudChoice } from '../exports/useCloudChoice.ts';
import { useExportChoices } from '../exports/useExportChoices.ts';
import { systemWords } from '../frame/platform.ts';
import { useSharing } from './SharingContext.ts';

/** Where the next video for the page is rendered. The choice is the same as for exports. */
export function useRenderPlace(): CloudChoice & { isReading: boolean } {
  const { project, share } = useSharing();
  const { choices, film, isReading, place } = useExportChoices(project.path);
  const cloud = useCloudChoice(project.path, film, choices.fps, place);
  useEffect(() => {
    // The panel may be closed when the render begins.
    share.set({ renderPlace: cloud.where });
  }, [share, cloud.where]);
  return { ...cloud, isReading };
}

/** One line, with the choice behind it. Nothing where there is no choice. */
export function RenderPlaceLine({ cloud, label }: { cloud: CloudChoice; label: string }) {
  const { project } = useSharing();
  const [isOpen, setOpen] = useState(false);
  const inCloud = cloud.where === 'cloud';
  if (cloud.ask) return <LeftOutAsk {...cloud.ask} />;
  if (!cloud.offered) return null;
  if (isOpen) return <RenderOn project={project.path} cloud={cloud} hint="" />;
  return (
    <div role="group" aria-label={label} className="mb-3 flex items-center gap-1.5 text-tool text-ink-2">
      <Icon name={inCloud ? 'cloud' : 'laptop'} size={15} />
      <span className="flex-1">{inCloud ? 'Renders in the cloud' : `Renders on this ${systemWords.computer}`}</span>
      <TextButton onClick={() => setOpen(true)}>Change</TextButton>
    </div>
  );
}
