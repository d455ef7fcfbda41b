import type { CloudUpload } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { ExportAsked } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { systemWords } from '../frame/platform.ts';
import { cloudBlock } from './cloudWords.ts';
import { useAgentWorks } from './useAgentWorks.ts';

export type RenderPlace = 'mac' | 'cloud';

const storedAs = 'vantora.renderOn';

interface LeftOutAsk {
  leftOut: CloudUpload['leftOut'];
  answer: (goesOn: boolean) => void;
}

/** Where the next export is rendered. `preselected` is null while the cloud is not offered. */
export function useCloudChoice(project: Folder, film: Size, fps: number, preselected: RenderPlace | null) {
  const [chosen, setChosen] = useState(() =>
    (['mac', 'cloud'] as const).find((place) => place === localStorage.getItem(storedAs)),
  );
  const [chosenAtFirst] = useState(chosen);
  const [upload, setUpload] = useState<CloudUpload>();
  const [ask, setAsk] = useState<LeftOutAsk>();
  /** The agent was asked to make the project smaller. */
  const [isFitAsked, setFitAsked] = useState(false);
  const works = useAgentWorks(project);
  /** Ends the check that is under way, with or without its ask. */
  const dismiss = useRef(() => {});
  const offered = preselected !== null;
  const block = offered ? cloudBlock(film, fps, upload, systemWords.computer) : null;

  // What an agent has changed may have made room for the cloud, or taken it.
  useEffect(() => {
    if (!offered || works) return undefined;
    let isCurrent = true;
    desktop.render.cloudArchive(project).then(
      (found) => isCurrent && setUpload(found),
      () => {},
    ); // asked again at the start
    return () => void (isCurrent = false);
  }, [project, offered, works]);
  useEffect(() => () => dismiss.current(), [project, offered]);

  /** False when the person would rather not render without the files that stay behind, or the cloud cannot take it after all. */
  function checkUpload(): Promise<boolean> {
    dismiss.current();
    return new Promise((settle) => {
      let isOpen = true;
      const answer = (goesOn: boolean) => {
        if (isOpen) setAsk(undefined);
        isOpen = false;
        settle(goesOn);
      };
      dismiss.current = () => answer(false);
      desktop.render.cloudArchive(project).then(
        (found) => {
          if (!isOpen) return;
          setUpload(found);
          if (found.tooBig || found.missing.length > 0) answer(false);
          else if (found.leftOut.length === 0) answer(true);
          else setAsk({ leftOut: found.leftOut, answer });
        },
        () => answer(true),
      );
    });
  }

  const where = preselected === null || block ? 'mac' : (chosen ?? preselected);
  const freely = where === (chosenAtFirst ?? preselected) ? 'kept' : 'switched';
  const destination: ExportAsked['destination'] = offered ? (block ? 'blocked' : freely) : 'unoffered';
  return {
    offered,
    block,
    where,
    destination,
    tooBig: upload?.tooBig === true,
    isBeingFitted: isFitAsked && works,
    setFitAsked,
    ask,
    checkUpload,
    setWhere(place: RenderPlace) {
      dismiss.current();
      localStorage.setItem(storedAs, place);
      setChosen(place);
    },
  };
}

export type CloudChoice = ReturnType<typeof useCloudChoice>;
