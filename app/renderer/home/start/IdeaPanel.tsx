import { AssetsDrop } from './AssetsDrop.tsx';
import { GoRow } from './GoRow.tsx';
import { PromptSheet } from './PromptSheet.tsx';

export function IdeaPanel() {
  return (
    <>
      {'chooseFiles' in desktop.projects && <AssetsDrop />}
      <PromptSheet />
      <GoRow />
    </>
  );
}
