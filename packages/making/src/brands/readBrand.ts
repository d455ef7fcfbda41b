/*
 * Orders a brand kit for a website, follows the job and reduces its data to a name, colours, one
 * title font and one logo. The order is noted in `records` under a key of address and payer, so
 * that a later call can go on with the same job. Only a completed job gives a kit; other endings
 * that are handled here come back as an answer in words.
 */
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { followJob } from '../followJob.ts';
import { payerBefore } from '../payerBefore.ts';
import { needWords } from '../postJson.ts';
import { offlineWords } from '../refusalWords.ts';
import type { Refused } from '../reply.ts';
import { submitByKey } from '../submitByKey.ts';

const { feature, path: route } = paidRoutes.brandKit;
const text = z.string().catch('');
/**
 * One row of a wrong type empties the whole list: colors ['#1f2a44', 7] becomes [].
 */
const list = <Row extends z.ZodType>(row: Row) => z.array(row).catch([]);

const brand = z
  .object({
    name: text,
    colors: list(z.string()),
    fonts: list(z.object({ font_id: text, name: text })),
    font_roles: z
      .object({ title_text: z.object({ font_id: text }) })
      .optional()
      .catch(undefined),
    logos: list(z.object({ logo_id: text, url: text })),
    logo_roles: z.object({ primary: text }).optional().catch(undefined),
  })
  .transform(({ colors, font_roles: fontRoles, fonts, logo_roles: logoRoles, logos, name }) => {
    // Without a title role, or with one whose id is not listed, the first font counts; with no
    // fonts at all the name becomes ''.
    const title = fonts.find((font) => font.font_id === fontRoles?.title_text.font_id) ?? fonts[0];
    const primary = logos.find((logo) => logo.logo_id === logoRoles?.primary) ?? logos[0];
    return { name, colors, font: title?.name ?? '', logo: primary?.url ?? '' };
  });

/** `font`: of titles. `logo`: where it lies. */
export type BrandSummary = z.output<typeof brand>;

interface BrandParts {
  payer: Payer;
  /** Where it is written down what was ordered. */
  records: Folder;
  signal: AbortSignal;
  longestMs?: number;
  pollMs?: number;
  pausesMs?: readonly number[];
}

/** Has the service read a brand from a company's website; the kit is then in the account of whoever paid. */
export async function readBrand(
  address: string,
  { longestMs = 240_000, pausesMs, payer, pollMs = 3000, records, signal }: BrandParts,
): Promise<{ kit: BrandSummary } | Refused> {
  const keyFor = (by: PaidBy) => `brand ${address} ${by.payer === 'plan' ? by.owner : by.keyHash}`;
  // An earlier payer is kept without choosing again: another payer means another key, and so a
  // second order.
  const before = await payerBefore(records, payer, keyFor);
  const chosen = before ? { by: before } : await payer.choose({ route, body: {}, headers: {} });
  if ('need' in chosen) return { answer: chosen.why ?? needWords[chosen.need], ...chosen };
  const body = async () => ({ url: address });
  const how = { payer, route, feature, by: chosen.by, pausesMs, signal };
  const order = await submitByKey(records, keyFor(chosen.by), { ...how, body });
  if ('answer' in order) return order;
  if ('saved' in order) throw new Error('A brand is no file.');
  // 240000 / 3000 gives 80 waits of 3 seconds; a `longestMs` below `pollMs` gives none.
  const waits = Array.from({ length: Math.floor(longestMs / pollMs) }, () => pollMs);
  const job = await followJob(payer, { route, id: order.id, by: order.by }, { pausesMs: waits, signal });
  // The record stays here, so the next call follows this order.
  if (job === 'working')
    return {
      answer: `Zentrik is still reading ${address}. Its brand kit will be in your Zentrik account once it's done.`,
    };
  if (job === 'silent' || job === 'elsewhere') return { answer: offlineWords, cause: 'offline' };
  if (job !== 'gone' && job.data.status === 'completed') return { kit: brand.parse(job.data) };
  // Reached when the job is gone or ended without completing. Clearing the record lets the next
  // call order anew.
  await order.record.clear();
  return { answer: `Zentrik couldn't read ${address}. Check the address, or try the site's home page.` };
}
