/** A PDF with a page for each text, line by line. An empty text gives a page that holds only a picture. */
export function writePdf(pages: readonly string[]): Uint8Array<ArrayBuffer> {
  // An object's number is its place here plus one. The catalog, page tree and font must stay 1, 2
  // and 3, since others refer to them by number.
  const objects: string[] = [];
  const add = (body: string) => objects.push(body);
  add('<< /Type /Catalog /Pages 2 0 R >>');
  // Each page takes two objects, itself and its content: the first is 4 with content 5, the second
  // 6 with 7.
  const pageAt = (index: number) => 4 + index * 2;
  add(`<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, at) => `${pageAt(at)} 0 R`).join(' ')}] >>`);
  add('<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>');
  for (const [at, page] of pages.entries()) {
    add(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${pageAt(at) + 1} 0 R >>`,
    );
    const lines = page.split('\n').map((line) => `(${line.replaceAll(/[\\()]/g, String.raw`\$&`)}) Tj T*`);
    const content = page ? `BT /F1 16 Tf 24 TL 60 760 Td ${lines.join(' ')} ET` : '0.2 0.5 0.6 rg 60 60 475 722 re f';
    // Length counts characters, which equals bytes only because the file is written as latin1.
    add(`<< /Length ${content.length} >>\nstream\n${content}\nendstream`);
  }
  let text = '%PDF-1.4\n';
  const places = objects.map((body, at) => {
    // The byte offset for the table below; the nine characters of the header put object 1 at 9.
    const place = text.length;
    text += `${at + 1} 0 obj\n${body}\nendobj\n`;
    return place;
  });
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
  const size = objects.length + 1;
  text += `xref\n0 ${size}\n0000000000 65535 f \n${table}trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF`;
  return new Uint8Array(Buffer.from(text, 'latin1'));
}
