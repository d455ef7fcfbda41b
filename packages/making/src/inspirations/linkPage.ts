import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { readBody, request } from '@vantora/system/http/request.ts';

export interface LinkPage {
  title?: string;
  /** Where its picture lies. */
  picture?: string;
  /** The link leads to the video itself. */
  isVideo?: true;
}

const mostBytes = 3 * 1024 * 1024;
const longestMs = 12_000;

/** What a page says of itself to those who link to it. Nothing of one that does not answer. */
export async function readLinkPage(link: string, signal: AbortSignal): Promise<LinkPage> {
  try {
    const headers = { accept: 'text/html,video/*;q=0.9' };
    const answer = await request(link, { headers, publicOnly: true, timeoutMs: longestMs, signal });
    const type = answer.headers.get('content-type') ?? '';
    if (answer.ok && /^text\/html|^application\/xhtml/.test(type))
      return pageFacts(String(await readBody(answer, mostBytes, signal)), answer.url);
    await answer.body?.cancel();
    return answer.ok && type.startsWith('video/') ? { isVideo: true } : {};
  } catch {
    return {};
  }
}

function pageFacts(html: string, base: string): LinkPage {
  const page = new HtmlDocument(html);
  const said = (name: string) =>
    page.querySelector(`meta[property="${name}"], meta[name="${name}"]`)?.getAttribute('content')?.trim();
  const title = said('og:title') || said('twitter:title') || page.querySelector('title')?.textContent.trim();
  const picture = said('og:image') || said('twitter:image');
  return {
    ...(title && { title: title.replaceAll(/\s+/g, ' ') }),
    ...(picture && URL.canParse(picture, base) && { picture: new URL(picture, base).href }),
  };
}
