/*
 * Shows a status strip with a bar, the byte counts and a Cancel button while the shared store says
 * that models are being downloaded. It keeps no state of its own: Cancel only asks the desktop
 * side to stop, and the strip goes once the store leaves 'downloading'.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { useModelDownload } from './downloadModels.ts';

/** How the picture tools come in, the first time that they are needed. */
export function DownloadLine() {
  const download = useModelDownload();
  // Idle and failed both draw nothing; past this check the type has `received` and `total`.
  if (download.at !== 'downloading') return null;
  const { received, total } = download;
  return (
    <div
      role="status"
      data-model-download
      className="absolute bottom-[calc(100%+8px)] flex w-max items-center gap-3 rounded-panel bg-raised px-3 py-2 text-tool shadow-pop"
    >
      Getting the picture tools, once
      <ProgressBar label="Download" fraction={total > 0 ? received / total : 0} className="w-28" />
      <span className="figures text-ink-3">
        {fileSize(received)} of {fileSize(total)}
      </span>
      <TextButton onClick={() => void desktop.image.cancelModels()}>Cancel</TextButton>
    </div>
  );
}
