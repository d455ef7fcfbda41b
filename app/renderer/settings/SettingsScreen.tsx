/*
 * Draws the settings as a layer over the whole window: a sidebar with search and section rows, and
 * beside it the pane of the section that `target` names. The search and the rows both go through
 * `open`, which navigates, waits for the pane to be in the page and then looks for the row that
 * was hit. It answers with the element where the keys should go on; the search focuses that
 * element, while the sidebar rows ignore it. Focus moves into the pane on mounting and back to
 * where it was on leaving.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { focusableIn } from '@vantora/kit/surfaces/focusableIn.ts';
import { passFocusOn } from '@vantora/kit/surfaces/passFocusOn.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import { closeSettings, type SettingsTarget } from '../frame/navigation/viewStore.ts';
import { useProject } from '../frame/project/projectSession.ts';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { SidebarRow } from '../frame/SidebarRow.tsx';
import { useFreeEscape } from '../frame/useFreeEscape.ts';
import type { SettingsHit } from './search/findSettings.ts';
import { SettingsSearch } from './search/SettingsSearch.tsx';
import { useSections, type Section } from './sections.tsx';

/** Lies over the screen that led here, which stays as it is. */
export function SettingsScreen({ target }: { target: SettingsTarget }) {
  const sections = useSections();
  const project = useProject();
  const still = useReducedMotion();
  const body = useRef<HTMLElement>(null);
  // Part of the pane's key. Raising it mounts the pane anew even when the section stays the same,
  // so whatever page it had led to is left.
  const [visit, setVisit] = useState(0);
  // An id that matches no section falls back to the first one.
  const shown = sections.find(({ id }) => id === target.section) ?? sections[0]!;

  useEffect(() => {
    // Must be read before the pane takes the focus, or there would be nothing to return to. On
    // leaving, an element that has since been removed from the page is passed over.
    const cameFrom = document.activeElement;
    body.current!.focus();
    const stop = passFocusOn(body.current!);
    return () => {
      stop();
      if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus();
    };
  }, []);

  useFreeEscape(closeSettings);

  /** Returns where the keys go on. */
  function open(hit: SettingsHit) {
    // Asks the page again at each call, because the render in between can replace the row. A
    // section hit has no row, so it raises `visit` too: pressing the current section brings its
    // pane back to the start.
    const rowOf = () =>
      hit.kind === 'setting' ? body.current!.querySelector<HTMLElement>(`[data-setting="${hit.key}"]`) : null;
    // State set in here is rendered before flushSync returns; otherwise the second `rowOf` would
    // still search the old pane.
    flushSync(() => {
      // A pane may have led further, to a page without this row.
      if (!rowOf()) setVisit(visit + 1);
      void navigateTo({ kind: 'settings', section: hit.section.id });
    });
    const row = rowOf();
    if (!row) {
      body.current!.scrollTo({ top: 0 });
      return body.current!;
    }
    row.scrollIntoView({ block: 'center' });
    if (!still) row.animate([{ background: 'var(--hover)' }, {}], { duration: 1_600, easing: 'ease-out' });
    // A row without a control of its own leaves the focus on the pane, so the keyboard still
    // scrolls it.
    return focusableIn(row)[0] ?? body.current!;
  }

  const groups = [
    { title: undefined, rows: sections.filter(({ ofAccount }) => !ofAccount) },
    { title: 'Account', rows: sections.filter(({ ofAccount }) => ofAccount) },
  ];
  return (
    <div
      className="fixed inset-0 z-(--layer-peek) flex bg-ground text-ink"
      onKeyDown={(event) => {
        // A control inside that has used Escape for itself prevents the default, and the settings
        // then stay open.
        if (event.key === 'Escape' && !event.defaultPrevented) closeSettings();
      }}
    >
      <nav
        aria-label="Settings"
        className="flex w-[252px] flex-none flex-col overflow-y-auto bg-side px-2.5 pb-2.5 narrow:w-[224px]"
      >
        <div className="drag-region h-11 flex-none" />
        <Button
          kind="plain"
          size="tool"
          icon={<Icon name="chevronLeft" size={15} />}
          className="mb-1.5 max-w-full self-start text-ink-2!"
          onClick={closeSettings}
        >
          <span className="truncate">{project?.name ?? 'Home'}</span>
        </Button>
        <SettingsSearch onOpen={(hit) => open(hit).focus({ preventScroll: true })} />
        {groups.map(({ title, rows }) => (
          <section key={title ?? ''} aria-label={title} className="grid gap-px">
            {title && rows.length > 0 && (
              <h2 className="mt-2.5 flex h-7 items-center pl-2 text-tool text-ink-3">{title}</h2>
            )}
            {rows.map((section) => (
              <SidebarRow
                key={section.id}
                icon={section.icon}
                label={section.label}
                current={section === shown}
                folded={false}
                onPress={() => open({ kind: 'section', section })}
              />
            ))}
          </section>
        ))}
      </nav>
      <main ref={body} tabIndex={-1} className="flex-1 overflow-y-auto [scrollbar-gutter:stable] outline-none">
        <Pane key={`${shown.id} ${visit}`} section={shown} />
      </main>
    </div>
  );
}

function Pane({ section: { id, label, Pane: Rows } }: { section: Section }) {
  return (
    <section
      data-settings-section={id}
      aria-label={label}
      className="mx-auto w-[min(660px,100vw-320px)] pt-11 pb-[60px] text-body"
    >
      <h1 className="cut-wide mb-6 text-hero">{label}</h1>
      <PanelBoundary name={`settings ${id}`}>
        <Rows />
      </PanelBoundary>
    </section>
  );
}
