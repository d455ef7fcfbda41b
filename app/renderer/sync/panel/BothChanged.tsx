/*
 * Draws the panel for a project changed on both sides: two cards, a note on where each version is
 * kept, and the way to the comparison. The sender of the latest version supplies the words for the
 * second card and for the note. When `sendCombined` is there, the combined version comes first and
 * the compare button steps back to the `line` kind, so that one `go` button remains.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SnapshotSummary, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { systemWords } from '../../frame/platform.ts';
import { changeCount } from '../syncWords.ts';
import { senderOf, senderWords, sentAgo, versionLine } from '../versionSender.ts';
import { CombinedVersion } from './CombinedVersion.tsx';
import { StepButton, SyncNote } from './PanelParts.tsx';
import type { SyncActions } from './syncActions.ts';

interface BothChangedProps {
  actions: SyncActions;
  /**
   * `Extract` narrows the status to the one case that has changes and conflict ids, so the caller
   * has to test `at` first.
   */
  status: Extract<SyncStatus, { at: 'both-changed' }>;
  me: string | undefined;
}

export function BothChanged({ actions, me, status: { changes, conflictSnapshotIds, latest } }: BothChangedProps) {
  // `latest` can be missing; the words then speak of someone.
  const sender = latest ? senderOf(latest, me) : ({ at: 'someone' } as const);
  const words = senderWords(sender);
  const { computer } = systemWords;
  // The detail falls back to 'Latest' when there is no version to describe and also when its line
  // comes out empty, hence `||`.
  const sides = [
    { whose: 'Yours', detail: `This ${computer} · ${changeCount(changes)}` },
    { whose: words.copy, detail: (latest && detailOf(latest, sender, me)) || 'Latest' },
  ];
  return (
    <>
      <dl className="mb-3 grid grid-cols-2 gap-3">
        {sides.map(({ detail, whose }) => (
          <div key={whose} className="min-w-0">
            <dt className="truncate font-strong">{whose}</dt>
            <dd className="text-tool text-ink-3">{detail}</dd>
          </div>
        ))}
      </dl>
      <SyncNote tone="amber" icon="warn">
        {conflictSnapshotIds.length > 0
          ? 'Nothing is lost: both versions are saved in Zentrik until you choose.'
          : `Nothing is lost: yours stays on this ${computer} and ${words.theirs} stays in Zentrik until you choose.`}
      </SyncNote>
      {actions.sendCombined && <CombinedVersion actions={actions} />}
      <StepButton
        actions={actions}
        kind={actions.sendCombined ? 'line' : 'go'}
        icon={<Icon name="compare" size={15} />}
        onClick={actions.compare}
      >
        Compare side by side
      </StepButton>
    </>
  );
}

/** The card of the person's other computer is called that already. */
const detailOf = (latest: SnapshotSummary, { at }: VersionSender, me: string | undefined) =>
  at === 'you' ? sentAgo(latest) : versionLine(latest, me).replace(/^From /, '');
