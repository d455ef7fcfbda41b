import { AssetsDrop } from './AssetsDrop.tsx';
import { GoRow } from './GoRow.tsx';
import { PromptSheet } from './PromptSheet.tsx';

export function IdeaPanel() {
  return (
    <>
      <AssetsDrop />
      <PromptSheet />
      <GoRow />
    </>
  );
}
