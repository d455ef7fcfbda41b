import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readFile, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

const mostBytes = 50 * 2 ** 20;

/** Strangers write PDFs too: one that never ends, or takes all memory, costs its own text alone. */
const thread = createWorkerThread<string, string>(() => openWorker(import.meta.url, 'pdfText', { heapMb: 512 }), {
  idleMs: 10_000,
  longestBusyMs: 30_000,
});

const instead = {
  tooLarge: 'This PDF is too large to read as text here. Tell the person, or open the PDF itself.',
  empty: 'No text could be read from this PDF: it may be pictures of pages. Tell the person, or open the PDF itself.',
};

export const isPdf = (name: string): boolean => /\.pdf$/i.test(name);

/** What an agent reads in place of a PDF. It is kept beside the file: each change of a kit asks for it again. */
export async function textForPdf(path: string): Promise<string> {
  const kept = join(dirname(path), `.text-${basename(path)}.txt`);
  const known = await unlessMissing(readFile(kept, 'utf8'));
  if (known !== undefined) return known;
  const tell = (outcome: 'read' | 'too_large' | 'unreadable') => track('desktop_brand_kit_pdf_text', { outcome });
  if ((await stat(path)).size > mostBytes) {
    tell('too_large');
    return instead.tooLarge;
  }
  try {
    const text = (await thread.ask(path)).trim() || instead.empty;
    tell('read');
    await writeWhole(kept, text);
    return text;
  } catch (failure) {
    const { message } = failure as Error;
    console.warn('[brandKitContext] pdf text:', message);
    tell('unreadable');
    return `This PDF could not be read as text (${message}). Open the PDF itself.`;
  }
}
