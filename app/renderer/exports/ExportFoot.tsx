/*
 * Closes the export panel with the messages about the next export, the folder menu and the start
 * button. It holds no export state of its own: choices, folder, cloud and line come in as props,
 * and a press goes out through `onStart`. Only the check of the renderer is made here, and it can
 * disable the button.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { isSameExport, type ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import { exportLabel } from '@vantora/studio-contracts/exports/exportLabel.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { FolderMenu } from './FolderMenu.tsx';
import { LeftOutAsk } from './LeftOutAsk.tsx';
import type { CloudChoice } from './useCloudChoice.ts';
import type { ExportFolderModel } from './useExportFolder.ts';
import { useRendererCheck } from './useRendererCheck.ts';

interface ExportFootProps {
  choices: ExportChoices;
  film: Size;
  folder: ExportFolderModel;
  cloud: CloudChoice;
  line: readonly RenderEntry[];
  /**
   * While this is set, it takes the place of the sentence that says the same export is in the
   * line.
   */
  refusal: string | null;
  /**
   * Shown as busy only while `cloud.ask` is unset; with a question open, the button is disabled
   * and waits for the answer.
   */
  starting: boolean;
  onStart: () => void;
}

/** Where the film goes, and the button that makes it. */
export function ExportFoot({ choices, film, folder, cloud, line, refusal, starting, onStart }: ExportFootProps) {
  const inCloud = cloud.where === 'cloud';
  // For the cloud, the label is made as if `prores` were 'default'. Only this copy changes; the
  // choices keep their value.
  const label = exportLabel(inCloud ? { ...choices, prores: 'default' } : choices, film);
  // A match needs the same settings, the same place and an entry that still waits. The same film
  // queued for the cloud does not match a local export, nor does one already running. It only adds
  // a sentence; the button stays usable.
  const isInLine = line.some(
    ({ cloud: goesThere, queued, settings }) => queued && isSameExport(settings, choices) && goesThere === inCloud,
  );
  const renderer = useRendererCheck();
  // 'damaged' disables the button, while 'unknown' only warns, since a check that gave no answer
  // does not prove that an export would fail.
  const isDamaged = renderer.state === 'damaged';
  return (
    <footer data-export-foot className="flex flex-none flex-col gap-2 px-3.5 pt-2.5 pb-2">
      {refusal && (
        <p role="alert" className="whitespace-pre-line text-failed">
          {refusal}
        </p>
      )}
      {!refusal && isInLine && <p className="text-ink-3">{label} is in the line.</p>}
      {(isDamaged || renderer.state === 'unknown') && (
        <p role="alert" className={isDamaged ? 'text-failed' : 'text-ink-2'}>
          {isDamaged
            ? 'FFmpeg, which makes the video, does not run on this computer. Install it anew.'
            : 'Could not check that videos can be made here.'}{' '}
          <TextButton onClick={renderer.again}>Check again</TextButton>
        </p>
      )}
      <FolderMenu folder={folder} />
      {cloud.ask && <LeftOutAsk {...cloud.ask} />}
      <Button
        kind="go"
        size="home"
        busy={starting && !cloud.ask}
        disabled={isDamaged || cloud.ask !== undefined}
        icon={inCloud && <Icon name="cloud" size={16} />}
        title={`Export ${label}`}
        onClick={onStart}
        className="render-button"
      >
        <span className="truncate">Export {label}</span>
      </Button>
    </footer>
  );
}
