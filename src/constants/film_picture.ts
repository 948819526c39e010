const play = "<path d='M130 90v60l50-30z' fill='#fff'/>";
const picture = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 320 240'><rect width='320' height='240' fill='#525252'/>${play}</svg>`;

/** Stands for a video where none is played. */
export const FILM = `data:image/svg+xml,${encodeURIComponent(picture)}`;
