/*
 * Plays the scan of a site by the clock, without fetching anything. A scan stores only its address
 * and when it began; each call of advance or job works out how far it would be by now and writes
 * that into the kit. No timer runs, so a kit stands still until somebody asks. Once a call finds
 * the scan failed or done, it is closed and later calls leave the kit alone.
 */
import type { BrandKit, BrandScan } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { randomUUID } from 'node:crypto';
import type { Account } from '../accounts.ts';
import { refused } from '../purses.ts';
import type { KitStore } from './kitStore.ts';
import { docOf } from './kits.data.ts';

/** From the first look at a site to the finished kit. */
const usualMs = 8000;
/**
 * As many palettes as families: one remainder picks from both, so a palette comes with the same
 * typeface each time. Adding to one list alone breaks up these pairs.
 */
const palettes = [
  ['#1F3A5F', '#F2A541', '#F6F4EF'],
  ['#3B2F63', '#4CC9A6', '#F8F6FF'],
  ['#0F4C3A', '#E8B04B', '#F5F2E9'],
  ['#7A1F2B', '#F0C9A8', '#FFF8F2'],
] as const;
const families = ['Fraunces', 'Unbounded', 'Archivo', 'Red Hat Mono'] as const;

interface Scan {
  id: string;
  kitId: string;
  url: string;
  /**
   * In milliseconds; progress is the time since then over lengthMs.
   */
  began: number;
  /**
   * Set once the kit has its final state. Without it, each later call would raise the revision
   * again and merge the document anew.
   */
  isOver: boolean;
}

/** Reads sites that nobody has: what it finds follows from the address. "empty" and "blocked" in it end otherwise. */
export function createScans(kits: KitStore) {
  const scans = new Map<string, Scan>();
  let lengthMs = usualMs;

  function foundOn(site: string) {
    const host = new URL(site).hostname.replace(/^www\./, '');
    const [label = host] = host.split('.');
    const sum = Buffer.from(host).reduce((total, letter) => total + letter, 0);
    const [main, accent, light] = palettes[sum % palettes.length]!;
    const name = label.charAt(0).toUpperCase() + label.slice(1).replaceAll('-', ' ');
    return { look: { name, main, accent, light }, display: families[sum % families.length]! };
  }

  function land(scan: Scan, origin: string): void {
    const place = kits.find(scan.kitId);
    if (!place || scan.isOver) return;
    const { kit } = place;
    const { display, look } = foundOn(scan.url);
    // With the usual 8000 ms, 2400 ms after the start is 30 percent, which shows one colour; 45
    // percent shows two and the fonts, and above 60 there are three.
    const percent = Math.min(100, Math.round(((Date.now() - scan.began) / lengthMs) * 100));
    const state: BrandScan = { job_id: scan.id, url: scan.url, percent, status: percent < 5 ? 'queued' : 'running' };
    const isBlocked = scan.url.includes('blocked');
    if (percent >= 20 && !/empty|blocked/.test(scan.url)) {
      place.look = look;
      state.early = {
        colours: [look.main, look.accent, look.light].slice(0, Math.ceil(percent / 30)).map((hex) => ({ hex })),
        ...(percent >= 45 && { fonts: [{ name: display }, { name: 'Inter' }] }),
        ...(percent >= 60 && { marks: [{ type: 'icon', url: `${origin}/brand-sites/${scan.kitId}/favicon.png` }] }),
      };
    }
    // Fails at the first call from 40 percent on, and keeps the percent of that moment instead of
    // running to 100.
    if (isBlocked && percent >= 40) Object.assign(state, { status: 'failed', reason: 'unscannable', percent });
    else if (percent === 100) state.status = 'done';
    kit.summary = { scan: state };
    scan.isOver = state.status === 'failed' || state.status === 'done';
    if (state.status !== 'done') return;
    kit.revision++;
    // The scan counts as done and the revision has risen, but the document stays as it was.
    if (scan.url.includes('empty')) return;
    const colors = [
      { name: 'Main', hex: look.main, role: 'primary', origin: 'Header' },
      { name: 'Accent', hex: look.accent, role: 'accent', origin: 'Buttons' },
      { name: 'Ground', hex: look.light, role: 'background', origin: 'Page background' },
    ];
    const description = `What ${new URL(scan.url).hostname} says of itself.`;
    const found = docOf({ id: scan.kitId, look, display, body: 'Inter', colors, description, voice: {}, rules: [] });
    // What was put in by hand stays.
    kit.doc = { ...found, ...kit.doc, spec: { ...found.spec, ...kit.doc.spec }, assets: kit.doc.assets ?? [] };
    // Names the wordmark that docOf lists among the marks.
    kit.identity_mark_id = 'marks/wordmark';
  }

  return {
    start(account: Account, kitId: string, url: string) {
      if (!URL.canParse(url)) throw refused(400, 'invalid_url', 'This is no address.');
      const id = `scan-${randomUUID().slice(0, 8)}`;
      // Comes before the scan is stored, so that a change that throws leaves no scan behind.
      kits.change(account, kitId, undefined, (kit) => {
        kit.summary = { scan: { job_id: id, status: 'queued', percent: 0, url } };
        kit.setup_status = 'in_progress';
      });
      scans.set(id, { id, kitId, url, began: Date.now(), isOver: false });
      return { job_id: id };
    },
    /** Brings the kit up to where its scan would be by now. */
    advance(kitId: string, origin: string): void {
      // A kit may have been scanned more than once; the map keeps the order of insertion, so the
      // last match is the newest scan.
      const own = [...scans.values()].findLast((scan) => scan.kitId === kitId);
      if (own) land(own, origin);
    },
    job(account: Account, id: string, origin: string) {
      const scan = scans.get(id);
      if (!scan) throw refused(404, 'scan_not_found', 'There is no such scan.');
      // Must come before the read below, which takes the progress from the kit's summary.
      land(scan, origin);
      const state: BrandKit['summary'] = kits.read(account, scan.kitId).summary;
      const { percent = 0, reason, status = 'queued' } = state?.scan ?? {};
      const detail = reason === 'unscannable' ? 'The site lets nobody read it.' : undefined;
      return { job_id: id, status, progress: percent, ...(detail && { detail, reason }) };
    },
    setLength: (ms: number) => void (lengthMs = ms),
    clear() {
      scans.clear();
      lengthMs = usualMs;
    },
  };
}
