import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useState } from 'react';
import { navigateTo } from './frame/navigation/navigateTo.ts';
import { useView } from './frame/navigation/viewStore.ts';
import { NoticeStack } from './frame/notices/NoticeStack.tsx';
import { CommandPalette } from './frame/palette/CommandPalette.tsx';
import { recentsShown } from './frame/project/recentProjects.ts';
import { followRenames } from './frame/project/renames.ts';
import { AppPartsContext } from './frame/screens/AppPartsContext.ts';
import type { AppParts, PaletteCommand } from './frame/screens/appParts.ts';
import { showLaunchNotices, tellMended } from './frame/screens/launchNotices.ts';
import { PanelBoundary } from './frame/screens/PanelBoundary.tsx';
import { ScreenSwitch } from './frame/screens/ScreenSwitch.tsx';

const settingsCommand: PaletteCommand = {
  id: 'settings',
  section: 'Settings',
  label: 'General',
  icon: <Icon name="settings" />,
  keys: 'settings',
  run: () => navigateTo({ kind: 'settings' }),
};

/** Who opens a film right away, or has a window that nobody sees, waits no longer for the code of its screen. */
const longestHomeMs = 1500;

export function App({ parts }: { parts: AppParts }) {
  const settings = useView((view) => view.settings);
  const [isDrawn, setDrawn] = useState(false);
  const commands = parts.settings ? [...parts.commands, settingsCommand] : parts.commands;
  useEffect(() => {
    const stops = [...parts.effects, () => followRenames(parts.pathKeyed), tellMended].map((start) => start());
    void showLaunchNotices();
    // What is not on it must not hold up Home's first picture.
    void Promise.race([recentsShown(), new Promise((late) => setTimeout(late, longestHomeMs))]).then(() => {
      setDrawn(true);
      void parts.project.start();
    });
    return () => {
      for (const stop of stops) stop();
    };
  }, [parts]);

  return (
    <AppPartsContext value={parts}>
      {/* What settings lie over keeps its state, and takes no key and no press. */}
      <div data-screens className="contents" inert={settings !== null}>
        <ScreenSwitch parts={parts} />
      </div>
      {settings && parts.settings && (
        <PanelBoundary name="settings" layout="window">
          <parts.settings target={settings} />
        </PanelBoundary>
      )}
      <CommandPalette commands={commands} />
      {isDrawn &&
        Object.entries(parts.overlays).map(([name, Overlay]) => (
          <PanelBoundary key={name} name={name} quiet>
            <Overlay />
          </PanelBoundary>
        ))}
      <NoticeStack />
    </AppPartsContext>
  );
}
