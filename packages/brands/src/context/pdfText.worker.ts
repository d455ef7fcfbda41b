/*
 * Runs in a worker thread, takes the path of a PDF and answers with its text. The PDF library asks
 * for byte ranges as it needs them, and each is read from one open file handle, which stays open
 * until the library has been shut down. Pages are read in order and joined until the letter limit
 * is passed.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { open } from 'node:fs/promises';
import { getDocument, PDFDataRangeTransport, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';

const firstBytes = 65_536;
const mostLetters = 400_000;

/** The text of a PDF, page by page. Only what is needed of the file is read. */
async function readPdf(path: string): Promise<string> {
  const file = await open(path);
  const read = async (from: number, to: number) => {
    const bytes = new Uint8Array(to - from);
    const { bytesRead } = await file.read(bytes, 0, bytes.length, from);
    return bytes.subarray(0, bytesRead);
  };
  // Does nothing until there is a loading task, so the `finally` below can call it even when the
  // first read fails.
  let end = async () => {};
  try {
    const { size } = await file.stat();
    const range = new PDFDataRangeTransport(size, await read(0, Math.min(size, firstBytes)));
    const quiet = {
      disableAutoFetch: true,
      disableStream: true,
      useSystemFonts: false,
      verbosity: VerbosityLevel.ERRORS,
    };
    const loading = getDocument({ range, ...quiet, disableFontFace: true, isEvalSupported: false });
    end = () => loading.destroy();
    range.requestDataRange = (from, to) => {
      read(from, to).then(
        (bytes) => range.onDataRange(from, bytes),
        () => void end(), // a file that cannot be read on ends the reading
      );
    };
    const pdf = await loading.promise;
    let text = '';
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const { items } = await page.getTextContent();
      const words = items
        .map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : ' ') : ''))
        .join('')
        .replaceAll(/[ \t]+\n/g, '\n')
        .trim();
      page.cleanup();
      if (words) text += `[page ${number}]\n${words}\n\n`;
      // Checked after a page is added, so the cut may fall inside page `number`; the pages after
      // it are never opened.
      if (text.length > mostLetters)
        return `${text.slice(0, mostLetters)}\n[text cut: the PDF has more, from page ${number} on]`;
    }
    return text;
  } finally {
    // The library goes first, as it may still ask for ranges from the handle that closes next.
    await end();
    await file.close();
  }
}

answerRequests<string, string>(readPdf);
