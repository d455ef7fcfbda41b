/*
 * Says what became of a kit that is not finished, and offers the next step. The reason from
 * whyBlocked and the question whether the reading failed decide what appears: a title for the
 * page's head, an alert for a failed scan, an offer to fill the kit from its files, and a note on
 * what is missing. The buttons only start work; what comes of it returns through the kit and the
 * job handed in and through the hooks read here.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useState } from 'react';
import { fillKitWithAgent, useFill } from '../fillKit.ts';
import type { ScanJob } from '../followScan.ts';
import { contextFiles, hasReadingFailed, isSite, kitColors, kitName, kitTextStyles, siteOf } from '../kitRecord.ts';
import { beginKit, scanKit, useKits } from '../kitStore.ts';
import { blockedWords, whyBlocked, type Blocked } from './whyBlocked.ts';

export const WITHOUT_SITE = 'Make a brand kit from my logo, fonts, colors and files: ';
/**
 * Compared with the reason of the job or of the kit's last scan. A match takes away the retry and,
 * where there is a way into the chat, offers that.
 */
const UNSCANNABLE = 'unscannable';

export type StartInChat = ((words: string) => void) | undefined;

/** What is to be said of a kit that is not finished. */
export function reviewTitle(kit: BrandKit): string {
  const why = whyBlocked(kit);
  // Comes before the empty case, so that the title does not say that nothing came back while the
  // alert below says that the scan stopped. With the reason 'scanning' the failure is passed over.
  if (hasReadingFailed(kit) && why !== 'scanning') return kitName(kit);
  if (why === 'empty') return 'Nothing came back from the site.';
  if (why === 'unscanned') return 'This kit is empty.';
  const site = siteOf(kit);
  if (site) return `Here's what we found on ${site}.`;
  // Without a site, a scan on record still allows the word "found"; a kit with neither gets the
  // plain sentence.
  return kit.summary?.scan ? "Here's what we found." : "Here's your kit.";
}

interface KitReviewLeadProps {
  kit: BrandKit;
  job: ScanJob | null;
  onStartInChat: StartInChat;
}

/** A scan that came to no good end, and what is missing. */
export function KitReviewLead({ job, kit, onStartInChat }: KitReviewLeadProps) {
  const why = whyBlocked(kit);
  const failed = hasReadingFailed(kit);
  // The job's reason goes first, and the kit's own summary answers when there is no job or the job
  // gives none.
  const isUnscannable = (job?.reason ?? kit.summary?.scan?.reason) === UNSCANNABLE;
  // The parts can stand together: an ordinary failure may show the alert, the offer to fill and
  // the note. Only when the site can't be scanned is the note dropped, as the alert already tells
  // the reason and the ways on.
  return (
    <>
      {failed && <ScanFailedAlert {...{ isUnscannable, job, kit, onStartInChat }} />}
      <FillFromFiles kit={kit} />
      {why && !(failed && isUnscannable) && <AddBlockedNote kit={kit} why={why} />}
    </>
  );
}

/** A guide was added, and nobody has read it yet. */
function FillFromFiles({ kit }: { kit: BrandKit }) {
  const fill = useFill(kit.brand_kit_id);
  // One colour or one text style is enough to count as filled, so the offer goes away as soon as
  // either is there.
  const isFilled = kitColors(kit).length + kitTextStyles(kit).length > 0;
  // With no context files there is nothing to take colours or type from, so no offer is made.
  if (isFilled || contextFiles(kit).length === 0) return null;
  return (
    <div className="grid justify-items-start gap-2 text-read text-ink-2">
      {fill?.at === 'failed' ? (
        <p role="alert" className="text-failed">
          {fill.failure}
        </p>
      ) : (
        <p>Its colours, type and rules can be taken from the files that are in it.</p>
      )}
      <Button kind="solid" onClick={() => void fillKitWithAgent(kit.brand_kit_id, kitName(kit))}>
        {fill?.at === 'failed' ? 'Try again' : 'Fill the kit'}
      </Button>
    </div>
  );
}

/**
 * Each reason has its words, but only two bring a way on: 'empty' scans the known site again, and
 * 'unscanned' asks for a site. An empty kit without a site gets the words alone.
 */
function AddBlockedNote({ kit, why }: { kit: BrandKit; why: Blocked }) {
  const site = siteOf(kit);
  const busy = useKits((kits) => kits.busy);
  return (
    <div className="grid gap-2 text-read text-ink-2">
      <p>
        {blockedWords[why]}
        {why === 'empty' && site && (
          <>
            {' '}
            <TextButton disabled={busy} onClick={() => void scanKit(kit.brand_kit_id, site)}>
              Scan again
            </TextButton>
          </>
        )}
      </p>
      {why === 'unscanned' && <KitWebsiteForm id={kit.brand_kit_id} />}
    </div>
  );
}

/** For a kit that has no site yet. */
function KitWebsiteForm({ id }: { id: string }) {
  const [site, setSite] = useState('');
  const busy = useKits((kits) => kits.busy);
  return (
    <form
      className="flex max-w-md items-end gap-2"
      onSubmit={(event) => {
        // Keeps the browser from sending the form and loading the page anew. The address and the
        // busy state are checked here too, so that a submit which doesn't come from the button
        // starts no scan with a bad address and no second one beside the first.
        event.preventDefault();
        if (isSite(site) && !busy) void scanKit(id, site);
      }}
    >
      <Field
        label="Its website"
        placeholder="example.com"
        inputMode="url"
        autoCapitalize="none"
        autoComplete="off"
        spellCheck={false}
        className="flex-1"
        value={site}
        onChange={({ currentTarget }) => setSite(currentTarget.value)}
      />
      <Button type="submit" kind="solid" busy={busy} disabled={!isSite(site)}>
        Add its website
      </Button>
    </form>
  );
}

interface ScanFailedAlertProps extends KitReviewLeadProps {
  isUnscannable: boolean;
}

/**
 * A retry needs a known site and a failure of the ordinary kind. The button for another link has
 * no condition, so the alert offers a way on even with neither a site nor a chat. The job's detail
 * is told where there is one, and otherwise a sentence saying that earlier finds are kept.
 */
function ScanFailedAlert({ isUnscannable, job, kit, onStartInChat }: ScanFailedAlertProps) {
  const site = siteOf(kit);
  const busy = useKits((kits) => kits.busy);
  return (
    <div role="alert" className="relative pl-7 text-read">
      <Icon name="warn" size={17} className="absolute top-px left-0.5 text-failed" />
      <b className="block font-strong text-failed">
        {isUnscannable ? "This site can't be scanned." : 'The scan stopped before it finished.'}
      </b>
      <p className="mb-2.5">{job?.detail ?? 'What it found so far is kept below.'}</p>
      <div className="flex flex-wrap gap-2">
        {isUnscannable && onStartInChat && (
          <Button kind="solid" onClick={() => onStartInChat(WITHOUT_SITE)}>
            Start in chat
          </Button>
        )}
        {!isUnscannable && site && (
          <Button kind="solid" busy={busy} onClick={() => void scanKit(kit.brand_kit_id, site)}>
            Try again
          </Button>
        )}
        <Button onClick={beginKit}>Try another link</Button>
      </div>
    </div>
  );
}
