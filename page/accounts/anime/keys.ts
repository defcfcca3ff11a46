export const SAVE_KEY = 'selvo_anime_save';
export const RECAP_KEY = 'selvo-recap-anime-q';
