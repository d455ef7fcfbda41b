import { useRef } from 'react';

interface VersionNameFieldProps {
  id: string;
  /** The name being typed. */
  draft: string;
  selected: boolean;
  onDraft: (draft: string) => void;
  onCommit: () => void;
  onCancel: () => void;
}

/** A version's tab while it is renamed. Enter and leaving it keep the name, Escape the old one. */
export function VersionNameField({ id, draft, selected, onDraft, onCommit, onCancel }: VersionNameFieldProps) {
  // The field leaves the page after both keys, and that must not count as leaving it.
  const ended = useRef(false);
  const end = (how: () => void) => {
    if (ended.current) return;
    ended.current = true;
    how();
  };
  return (
    <span
      role="tab"
      aria-selected={selected}
      className="inline-flex h-tool items-center rounded-control bg-field px-1.5"
    >
      <input
        autoFocus
        onFocus={(event) => event.currentTarget.select()}
        aria-label="Version name"
        data-version-rename={id}
        value={draft}
        onChange={(event) => {
          ended.current = false;
          onDraft(event.currentTarget.value);
        }}
        onBlur={() => end(onCommit)}
        onKeyDown={(event) => {
          event.stopPropagation();
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter') end(onCommit);
          if (event.key === 'Escape') end(onCancel);
        }}
        className="field-sizing-content min-w-10 bg-transparent text-tool font-strong outline-none"
      />
    </span>
  );
}
