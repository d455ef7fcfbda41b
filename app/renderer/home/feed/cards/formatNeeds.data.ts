/** What a film in one of these formats is made of. */
export const formatNeeds: Record<string, string> = {
  'talking-head': 'Needs a recording of somebody who speaks',
  'camera-3d-captions': 'Needs a recording with speech',
  'social-vertical': 'Needs a recording or a few pictures',
  'quote-piece': 'Needs the words, or a recording of them',
  slideshow: 'Needs pictures',
};
