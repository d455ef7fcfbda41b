/** Made for a voice to show itself: calm and quick, loud and low, questions and lists. */
export const readAloud: readonly string[] = [
  'My father kept the light for thirty winters, and I keep the timetable. People laugh, but it is the same work: somebody has to be there before the others are awake. The first boat leaves at a quarter to seven.',
  'I have taken it so often that I know which deck plank gives. In winter there are three of us on board, and one of them is the dog. You learn to read the water by its sound: a flat hush when the fjord sleeps, a slap against the hull when it does not.',
  'Have you ever heard fog? You cannot, of course. But you hear what it takes away: the gulls first, then the engine of the ferry from Holm, and at last your own steps on the pier. That is when we ring the bell. Once, twice, and then we wait.',
  'In summer it is all different. Bicycles, prams, a choir with forty sandwiches, somebody who has lost a hat! I sell them tickets, tell them where the good bread is, and count them when they come back. So far, nobody has been missing for longer than an evening.',
  'What do I like best? The last boat home. The windows are dark, the heater ticks, and the island comes towards us with one lamp on. Then I know that somebody has put the kettle on, and that tomorrow at a quarter to seven we will do it all again.',
];
