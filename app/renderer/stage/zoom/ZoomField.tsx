/*
 * Shows the stage's zoom as a percentage in one of three forms: nothing at 100, the number beside
 * a button that fits the picture again, or a text field while typing. The zoom itself lives in the
 * shared useStageView store, so a change made elsewhere shows here too; only the typing flag is
 * local. A typed number goes through zoomed, which holds it between 25 and 800.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { useStageView, wholeView, zoomed } from './stageView.ts';

/** How near the picture is, once it no longer just fits; pressed, the number can be typed. */
export function ZoomField() {
  // Selecting the rounded number redraws this only when the whole per cent changes. A zoom of
  // 100.4 counts as 100 here and hides the control.
  const percent = useStageView(({ zoomPercent }) => Math.round(zoomPercent));
  const [isTyping, setTyping] = useState(false);
  if (percent === 100 && !isTyping) return null;
  if (isTyping) {
    return (
      <Field
        autoFocus
        size="tool"
        inputMode="decimal"
        aria-label="Zoom percentage"
        suffix="%"
        defaultValue={percent}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onBlur={() => setTyping(false)}
        onKeyDown={({ key, currentTarget }) => {
          // A comma works as the decimal mark: "87,5" becomes 87.5. Empty or wordy text gives NaN,
          // which fails the test for more than 0, so Enter then only closes the field.
          const wanted = Number.parseFloat(currentTarget.value.replace(',', '.'));
          if (key === 'Enter' && wanted > 0) useStageView.setState((view) => zoomed(view, wanted));
          if (key === 'Enter' || key === 'Escape') setTyping(false);
        }}
        className="w-18 flex-none"
      />
    );
  }
  return (
    <span className="flex flex-none items-center">
      <button
        type="button"
        title="Zoom"
        onClick={() => setTyping(true)}
        className="figures h-tool rounded-control px-1.5 text-ink-2 transition-colors hover:bg-hover hover:text-ink"
      >
        {percent}%
      </button>
      <IconButton size="tool" label="Fit the picture" onClick={() => useStageView.setState(wholeView)}>
        <Icon name="zoomOut" size={15} />
      </IconButton>
    </span>
  );
}
