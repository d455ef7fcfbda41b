/** The page of a project's film. Its scenes have pages of their own. */
export const FILM_PAGE = 'index.html';
