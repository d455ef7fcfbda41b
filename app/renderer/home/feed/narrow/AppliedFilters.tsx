/*
 * Shows the conditions a wall is narrowed to, and offers words of the search as further ones.
 * Neither component holds state: both work out their chips from `view` and `picks` while drawing,
 * and a press hands a whole new `picks` to `onPicks`. The chips change once the owner passes the
 * new value back down.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { facets } from './facets.data.ts';
import { Swatch } from './Swatch.tsx';
import {
  conditionsOf,
  labelOf,
  suggestionsFor,
  without,
  withoutWord,
  withToggled,
  type Picks,
  type WallView,
} from './wallView.ts';

export interface FilterLineProps {
  view: WallView;
  picks: Picks;
  onPicks: (picks: Picks) => void;
}

/**
 * Shared by both rows. The width limit works together with `truncate` on the text inside, so that
 * a long value is cut and the icons keep their place.
 */
const chip =
  'inline-flex h-tool max-w-60 items-center gap-1.5 rounded-control px-2 text-tool font-strong transition-colors';

/** What a wall is narrowed to. `noun`: what its things are called. */
export function AppliedFilters({ noun, onPicks, picks, view }: FilterLineProps & { noun: string }) {
  const conditions = conditionsOf(picks);
  // Without conditions the whole group goes, and the count and "Clear all" with it.
  if (conditions.length === 0) return null;
  return (
    <div role="group" aria-label="Applied filters" className="flex flex-wrap items-center gap-1">
      {conditions.map((condition) => (
        <button
          key={labelOf(condition)}
          type="button"
          aria-label={`Remove ${facets[condition.key].label}: ${condition.value}`}
          onClick={() => onPicks(without(picks, condition))}
          className={`${chip} bg-chosen text-ink hover:bg-press`}
        >
          {condition.key === 'colour' && <Swatch colour={condition.value} />}
          <span className={`truncate ${condition.out ? 'line-through' : ''}`}>{condition.value}</span>
          <Icon name="close" size={12} />
        </button>
      ))}
      <TextButton className="mx-1.5 text-tool" onClick={() => onPicks({})}>
        Clear all
      </TextButton>
      <span aria-live="polite" className="figures text-tool text-ink-3">
        {view.count.toLocaleString('en-US')} {noun}
      </span>
    </div>
  );
}

interface WordSuggestionsProps extends FilterLineProps {
  /**
   * Used only to take a pressed word out. Which words are suggested comes from `view` and `picks`.
   */
  query: string;
  onQuery: (query: string) => void;
}

/** Words that name a filter can become one. */
export function WordSuggestions({ onPicks, onQuery, picks, query, view }: WordSuggestionsProps) {
  const suggestions = suggestionsFor(view, picks);
  if (suggestions.length === 0) return null;
  return (
    <div role="group" aria-label="Filters the words name" className="flex flex-wrap gap-1">
      {suggestions.map(({ key, value, word }) => (
        <button
          key={`${key} ${value}`}
          type="button"
          onClick={() => {
            // One press changes two things: the value joins the picks and its word leaves the
            // search. Both start from the values of this drawing, so neither call sees what the
            // other did.
            onPicks(withToggled(picks, key, value));
            onQuery(withoutWord(query, word));
          }}
          className={`${chip} text-ink-2 inset-ring inset-ring-line hover:bg-hover hover:text-ink`}
        >
          <Icon name="plus" size={12} />
          <span className="truncate">
            {facets[key].label}: {value}
          </span>
        </button>
      ))}
    </div>
  );
}
