import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { isSameExport, type ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import { exportLabel } from '@vantora/studio-contracts/exports/exportLabel.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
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
  refusal: string | null;
  starting: boolean;
  onStart: () => void;
}

/** Where the film goes, and the button that makes it. */
export function ExportFoot({ choices, film, folder, cloud, line, refusal, starting, onStart }: ExportFootProps) {
  const inCloud = cloud.where === 'cloud';
  const label = exportLabel(inCloud ? { ...choices, prores: 'default' } : choices, film);
  const isInLine = line.some((entry) => isSameExport(entry.settings, choices) && entry.cloud === inCloud);
  const renderer = useRendererCheck();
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

function FolderMenu({ folder }: { folder: ExportFolderModel }) {
  const { canChoose, folders } = folder;
  if (!folders) return <span className="h-control" />;
  const { current, offered } = folders;
  return (
    <DropdownMenu
      aria-label="Export folder"
      side="top"
      trigger={
        <button
          type="button"
          title={current.path}
          className="flex h-control w-full items-center gap-[7px] rounded-control px-0.5 text-left transition-colors hover:bg-hover"
        >
          <Icon name="folder" size={15} className="flex-none text-ink-2" />
          <span className="min-w-0 flex-1 truncate">{current.name}</span>
          {current.missing ? (
            <span className="text-failed">Not there</span>
          ) : (
            current.freeBytes !== undefined && (
              <span className="figures text-ink-3">{fileSize(current.freeBytes, Math.floor)} free</span>
            )
          )}
          <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
        </button>
      }
    >
      <MenuRadioGroup
        value={current.path}
        options={offered.map(({ name, path }) => ({ value: path, label: <span title={path}>{name}</span> }))}
        onChange={(path) => void folder.use(path)}
      />
      {canChoose && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="folderPlus" size={15} />} onClick={() => void folder.choose()}>
            Choose folder…
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}
