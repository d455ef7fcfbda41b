/*
 * Shows a plugin as a button with its name, which opens a card on what the plugin does and a
 * switch for one project. The plugin is looked up by id in the project's list from the desktop
 * bridge and kept in local state, which the switch updates after the bridge has agreed. The
 * checked list in the card also serves the form that names a new plugin.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { KeptPlugin } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { usePress } from '../usePress.ts';

/**
 * Rows are keyed by position, so when the list grows at its end the earlier rows stay mounted and
 * only the new one fades in. No rows give no list element.
 */
export function PluginDidList({ rows }: { rows: readonly string[] }) {
  if (rows.length === 0) return null;
  return (
    <ul data-plugin-did className="flex flex-col gap-1 text-tool text-ink-2">
      {rows.map((row, place) => (
        <li key={place} className="flex gap-1.5 transition-opacity starting:opacity-0">
          <Icon name="check" size={13} className="mt-0.5 flex-none text-ink-3" />
          {row}
        </li>
      ))}
    </ul>
  );
}

/** A plugin by its name; its card tells what it does, and switches it for this project. */
export function KeptPluginChip({ id, project }: { id: string; project: Folder }) {
  const [plugin, setPlugin] = useState<KeptPlugin>();
  const { press } = usePress();
  // If the id is not in the list, or reading fails, `plugin` is not filled in and the chip shows
  // nothing; a failure is logged as a warning.
  useEffect(() => {
    desktop.plugins.list(project).then((all) => setPlugin(all.find((one) => one.id === id)), console.warn);
  }, [id, project]);
  if (!plugin) return null;
  const { access, name, on, opens, recipe, source } = plugin;
  // Conditions that do not hold leave `false` in the array, which is filtered out where the rows
  // are drawn. With two steps, read access, no file types, network and no paid use, five rows
  // remain.
  const does = [
    ...recipe.steps,
    access.project === 'edit' ? 'Changes this project' : 'Reads this project',
    opens.length > 0 && `Opens ${opens.join(', ')} files`,
    access.network && 'Uses the internet',
    access.paid && 'May use credits',
    'Is words alone, and runs no code of its own',
  ];
  // The bridge goes first: if it rejects, the local state is left alone and `checked` keeps its
  // old value. The `!` is needed because the check for a missing plugin does not carry into a
  // nested function.
  async function flip(now: boolean) {
    await desktop.plugins.setOn(id, project, now);
    setPlugin({ ...plugin!, on: now });
  }
  return (
    <Popover
      side="top"
      align="start"
      aria-label={name}
      className="w-72"
      trigger={
        <Button
          kind="line"
          size="tool"
          data-kept-plugin-chip={id}
          className="max-w-full self-start"
          icon={<Icon name="catalog" size={13} />}
        >
          <span className="truncate">{name}</span>
        </Button>
      }
    >
      <div data-kept-plugin-card className="flex flex-col gap-3">
        <header className="flex items-center gap-2.5">
          <Icon name="catalog" size={22} className="flex-none text-ink-2" />
          <div className="min-w-0">
            <h3 className="truncate text-read font-strong">{name}</h3>
            <p className="text-ink-3">{source === 'kept' ? 'you · made from a chat' : 'Vantora'}</p>
          </div>
        </header>
        <p className="flex items-center justify-between">
          On in this project
          <Switch label="On in this project" checked={on} onCommit={(now) => press(() => flip(now))} />
        </p>
        <section data-kept-plugin-access>
          <h4 className="pb-1 font-strong">What it does</h4>
          <PluginDidList rows={does.filter((row) => row !== false)} />
        </section>
      </div>
    </Popover>
  );
}
