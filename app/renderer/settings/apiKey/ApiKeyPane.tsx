/*
 * Shows the field for the person's own key and, once the maker's pages are there, a link to where
 * keys are managed. Showing the pane and opening the link are each reported.
 */
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { useEffect } from 'react';
import { useMakerPages } from '../../account/paying/makerPages.ts';
import { ZentrikKeyField } from '../../account/paying/ZentrikKeyField.tsx';
import { track } from '../../frame/reports.ts';
import { SettingRow } from '../rows/SettingRow.tsx';

/** The person's own key for the maker's services, beside their plan or in its place. */
export function ApiKeyPane() {
  const pages = useMakerPages();
  // The empty list ties the report to mounting, so drawing again does not count.
  useEffect(() => track('settings_zentrik_key_shown'), []);
  return (
    <SettingRow setting="zentrikKey" stacked>
      <ZentrikKeyField at="settings" />
      {pages && (
        <span>
          <ExternalLinkButton href={pages.apiKeys} onClick={() => track('settings_zentrik_keys_opened')}>
            Manage API keys
          </ExternalLinkButton>
        </span>
      )}
    </SettingRow>
  );
}
