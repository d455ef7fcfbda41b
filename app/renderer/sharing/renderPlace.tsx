import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect, useState } from 'react';
import { LeftOutAsk } from '../exports/LeftOutAsk.tsx';
import { RenderOn } from '../exports/RenderOn.tsx';
import { useCloudChoice, type CloudChoice } from '../exports/useCloudChoice.ts';
import { useExportChoices } from '../exports/useExportChoices.ts';
import { useSharing } from './SharingContext.ts';

interface PlaceChoice extends CloudChoice {
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
}

/** Where the next video for the page is rendered. The choice is the same as for exports. */
export function useRenderPlace(): PlaceChoice {
  const { project, share } = useSharing();
  const { choices, film, place } = useExportChoices(project.path);
  const cloud = useCloudChoice(project.path, film, choices.fps, place);
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    // The panel may be closed when the render begins.
    share.set({ renderPlace: cloud.where });
  }, [share, cloud.where]);
  return { ...cloud, isOpen, setOpen };
}

/** Stands behind the words that name the place; nothing where there is no choice. */
export function ChangePlace({ place: { isOpen, offered, setOpen } }: { place: PlaceChoice }) {
  if (!offered || isOpen) return null;
  return (
    <>
      {' · '}
      <TextButton aria-label="Change where it renders" onClick={() => setOpen(true)}>
        Change
      </TextButton>
    </>
  );
}

/** The choice itself, and what the cloud would not get. */
export function PlaceChooser({ place }: { place: PlaceChoice }) {
  const { project } = useSharing();
  if (place.ask)
    return (
      <div className="mb-3">
        <LeftOutAsk {...place.ask} />
      </div>
    );
  return place.isOpen && place.offered ? <RenderOn project={project.path} cloud={place} hint="" /> : null;
}
