/** The films that ship with the app, by their folder's name: each can be where a person begins. */
export const shippedFilms = [
  {
    film: 'first-boat-to-holm',
    name: 'First boat to Holm',
    durationSeconds: 20,
    picture: new URL('wall/firstBoatToHolm.webp', import.meta.url).href,
  },
];
