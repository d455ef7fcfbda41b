/*
 * Joins the whole export column: the choices, the folder, the place to render, the exports under
 * way and the finished films. Hooks keyed by the project supply the state, and the children get it
 * as props and report back through callbacks. A first export, a retry and an export to another
 * folder all run through `start`, which makes its checks before it hands over to `startExport`.
 * The body is one of three: the style tab, the invitation to make a video, or the export form with
 * its foot.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import { useEffect, useState } from 'react';
import { signInFor } from '../account/signInFor.ts';
import { failureSentence } from '../frame/reports.ts';
import { useOpenedByKey } from '../studio/layout/sideColumn.ts';
import { useOffersStyles } from '../styles/useOffersStyles.ts';
import { ExportFoot } from './ExportFoot.tsx';
import { ExportLine } from './ExportLine.tsx';
import { ExportOptions } from './ExportOptions.tsx';
import { FinishedVideo } from './FinishedVideo.tsx';
import { followFilm } from './followFilm.ts';
import { NoVideoYet } from './NoVideoYet.tsx';
import { readFinished, useProjectExports } from './projectExports.ts';
import { RenderOn } from './RenderOn.tsx';
import { StyleTab } from './StyleTab.tsx';
import { startExport } from './startExport.ts';
import { timeWords } from './timeWords.ts';
import { useAgentWorks } from './useAgentWorks.ts';
import { useCloudChoice } from './useCloudChoice.ts';
import { useExportChoices } from './useExportChoices.ts';
import { PanelMenu } from './PanelMenu.tsx';
import { useExportFolder } from './useExportFolder.ts';
import { useNoVideoYet } from './useNoVideoYet.ts';

interface ExportPanelProps {
  project: RecentProject;
  onClose: () => void;
}

/** Sets an export up, shows the ones under way, and finds the films again. Fills the column that it is put into. */
export function ExportPanel({ project, onClose }: ExportPanelProps) {
  const exports = useProjectExports(project.path);
  // `pick` goes to the options as their `onPick`, so the hook owns the choices. While `isReading`
  // holds, the form is laid out but invisible.
  const { choices, film, fpsSource, isReading, joinRate, place, pick } = useExportChoices(project.path);
  const folder = useExportFolder(project.path);
  const works = useAgentWorks(project.path);
  const isEmpty = useNoVideoYet(project.id, works);
  // Handed to the foot, and cleared when the next start begins, so an old reason does not stand
  // beside a new attempt.
  const [refusal, setRefusal] = useState<string | null>(null);
  const [starting, setStarting] = useState(false);
  const openedByKey = useOpenedByKey('export');
  // An empty project gets no tabs. The body tests this again next to `tab`, so a remembered
  // "style" cannot show the style tab once styles are no longer offered.
  const offersStyles = useOffersStyles(project) && !isEmpty;
  const [tab, setTab] = useState<'video' | 'style'>('video');
  // Given the film and the frame rate too, so the answer about the cloud belongs to the export as
  // it is set up now.
  const cloud = useCloudChoice(project.path, film, choices.fps, place);
  const { failed, finished, last, line, unreadable } = exports;
  // The large preview appears only when nothing is in line and nothing has failed. With one failed
  // export and three finished ones it stays undefined, and `shownAbove` then names no film to the
  // list. It is undefined as well while `finished` has not been read.
  const newest = line.length + failed.length === 0 ? finished?.[0] : undefined;

  // After a change the last export is no longer "ready".
  useEffect(() => followFilm(project.path, () => void readFinished(project.path)), [project.path]);

  // Without arguments it exports what the panel shows. A retry passes the settings of the earlier
  // export, which may differ from the present choices. The values read from the hooks are those of
  // the render that called it, and they stay the same through the waits below.
  async function start(wanted: ExportChoices = choices, where = cloud.where, replacePending = false) {
    // A call made while another start is under way is dropped, not queued.
    if (starting) return;
    setStarting(true);
    setRefusal(null);
    try {
      // The checks run in order and stop at the first that says no: the folder, then for the cloud
      // the sign-in, then the upload. A render on this computer needs only the folder. A no ends
      // the start without a refusal; only something thrown leaves a sentence for the foot.
      const mayStart =
        (await folder.ready()) &&
        (where === 'mac' || ((await signInFor('export in the cloud')) && (await cloud.checkUpload())));
      // The new export is counted too: with two in line, `rendersInLine` is 3.
      const asked = { fpsSource, rendersInLine: line.length + 1, destination: cloud.destination, replacePending };
      if (mayStart) await startExport(project, wanted, film, where, asked);
    } catch (failure) {
      setRefusal(failureSentence(failure, 'The render could not start.'));
    } finally {
      // Lowered on every way out, also after a no or a failure. If it stayed up, the guard at the
      // top would turn away each later start.
      setStarting(false);
    }
  }

  // The options get a new key once the choices are read, which mounts them afresh, as the Advanced
  // section takes its first fold from them. A retry of a local export stays on this computer even
  // if the cloud is now chosen, while a retry of a cloud export goes wherever the choice now
  // stands.
  return (
    <section aria-label="Export" className="flex min-h-0 flex-1 flex-col text-tool">
      <header className="flex h-[38px] flex-none items-center gap-1 pr-2.5 pl-1.5">
        <IconButton label="Close export" autoFocus={openedByKey} onClick={onClose}>
          <Icon name="chevronLeft" />
        </IconButton>
        <h2 className="cut-wide flex-1 truncate text-title font-title">Export</h2>
        <PanelMenu project={project} exports={exports} />
      </header>

      {offersStyles && (
        <TabList label="What to make of the film" value={tab} onChange={setTab} className="flex-none px-3 pb-1.5">
          <Tab value="video">Video</Tab>
          <Tab value="style">Style</Tab>
        </TabList>
      )}
      {offersStyles && tab === 'style' ? (
        <StyleTab project={project} />
      ) : isEmpty ? (
        <NoVideoYet project={project.path} isBeingMade={works} />
      ) : (
        <>
          {/* Where the cloud is offered, its row moves the fields down: not from under a press. */}
          <div
            className={`min-h-0 flex-1 [scrollbar-width:none] overflow-y-auto px-3.5 pt-1 ${isReading ? 'invisible' : ''}`}
          >
            <RenderOn project={project.path} cloud={cloud} hint={timeWords(exports, choices, film)} />
            <ExportOptions
              // What is folded goes by the choices.
              key={isReading ? 'reading' : 'read'}
              choices={choices}
              film={film}
              joinRate={joinRate}
              inCloud={cloud.where === 'cloud'}
              onPick={pick}
            />
            <hr className="mt-1 mb-1.5 h-px border-0 bg-line" />
            {newest && (
              // The last one may have been taken off the list, and another may be a clip alone.
              <FinishedVideo project={project} made={newest} isCurrent={last?.id === newest.id && last.current} />
            )}
            <ExportLine
              project={project}
              exports={exports}
              shownAbove={newest?.id}
              onRetry={({ settings, cloud: wasInCloud }, replacesPending) =>
                void start(settings, wasInCloud ? cloud.where : 'mac', replacesPending)
              }
              onOtherFolder={async (settings) => {
                // Nothing starts unless a folder was chosen. `start` then asks `folder.ready()`
                // again and renders at the place chosen now.
                if (await folder.choose()) await start(settings);
              }}
            />
            {unreadable && (
              <p className="py-2 text-ink-2">
                Could not load the latest render.{' '}
                <TextButton onClick={() => void readFinished(project.path)}>Try again</TextButton>
              </p>
            )}
          </div>
          <ExportFoot
            choices={choices}
            film={film}
            folder={folder}
            cloud={cloud}
            line={line}
            refusal={refusal}
            starting={starting}
            onStart={() => void start()}
          />
        </>
      )}
    </section>
  );
}
