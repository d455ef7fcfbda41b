/** What the app's own tools do, in the person's words: while it happens, and after. */
const words: Record<string, [now: string, done: string]> = {
  'preview.frame': ['Looking at the film', 'Looked at the film'],
  'preview.strip': ['Watching how the film moves', 'Watched how the film moves'],
  'preview.inspect': ['Measuring the picture', 'Measured the picture'],
  'preview.timeline': ['Reading the timeline', 'Read the timeline'],
  'preview.compare': ['Comparing with before', 'Compared with before'],
  'preview.check': ['Checking the film', 'Checked the film'],
  'app.sendMessage': ['Writing to you', 'Wrote to you'],
  'screenStudio.open': ['Opening the screen recording', 'Opened the screen recording'],
  'footage.blendCuts': ['Blending the cuts', 'Blended the cuts'],
  'footage.matchTake': ['Fitting the take to its footage', 'Fitted the take to its footage'],
  'footage.cameraSeats': ['Finding who is on which camera', 'Found who is on which camera'],
  'footage.findPerson': ['Looking for a face', 'Looked for a face'],
  'voice.revoiceClip': ['Giving a clip another voice', 'Gave a clip another voice'],
  read_brand_kit: ['Reading the brand kit', 'Read the brand kit'],
  brand_kit_ops: ['Changing brand kits', 'Changed brand kits'],
  ask_zibbo: ['Asking Zibbo', 'Asked Zibbo'],
  read_style: ['Reading your styles', 'Read your styles'],
  apply_style: ['Giving the film another style', 'Gave the film another style'],
  'repo.list': ['Looking at your code', 'Looked at your code'],
  'repo.read': ['Reading your code', 'Read your code'],
  'repo.search': ['Searching your code', 'Searched your code'],
};

/** `name` as an agent tells it, with "." or "_" between its words; nothing for other tools. */
export function ownToolWords(name: string): [now: string, done: string] | undefined {
  // The underscore form is made from each key, not by turning the underscores of `name` into dots,
  // because keys such as "read_brand_kit" have underscores of their own. So "preview.frame" and
  // "preview_frame" both find "preview.frame", and "read_brand_kit" finds itself. The whole name
  // has to match, in the same case: a name with anything before or after it finds nothing.
  const known = Object.keys(words).find((own) => own === name || own.replaceAll('.', '_') === name);
  // Only a key found in the table is looked up. Indexing with `name` directly would hand back an
  // inherited function for a name such as "toString".
  return known === undefined ? undefined : words[known];
}
