/** What a person's browser does with the app's sign-in link, page by page. Answers the last page. */
export async function pressSignIn(link: string, account: string): Promise<string> {
  const asked = await fetch(link, { redirect: 'manual' });
  const confirm = asked.headers.get('location');
  const vouched = confirm ? await fetch(confirm, { redirect: 'manual' }) : undefined;
  const page = vouched?.headers.get('location') ?? link;
  const chosen = await fetch(page, { method: 'POST', body: new URLSearchParams({ account }), redirect: 'manual' });
  const back = chosen.headers.get('location')!;
  return back.startsWith('http') ? (await fetch(back)).text() : back;
}
