/** Small drawn scenes, so that the page needs no files. */
function scene(sky: string, ground: string, sun: string): string {
  // The slice setting fills a frame of any shape and crops what overhangs, instead of leaving
  // bars.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 100" preserveAspectRatio="xMidYMid slice"><rect width="160" height="100" fill="${sky}"/><circle cx="104" cy="52" r="13" fill="${sun}"/><path d="M0 62q40-9 80 0t80-2v40H0z" fill="${ground}"/></svg>`;
  // The encoding is needed: a bare # of a colour would begin a URL fragment and cut the drawing
  // short.
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}

export const pictures = {
  dawn: scene('#e8b9a6', '#8f7f97', '#fbe9c8'),
  night: scene('#2c3657', '#171d33', '#e9d7a8'),
  sea: scene('#7fc6d6', '#2f7f96', '#fdf6e4'),
  citrus: scene('#ecd2c4', '#e0a93c', '#f6cf57'),
};
