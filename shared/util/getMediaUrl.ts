/** URL with which pages can show an image, video or sound from this machine. */
export const getMediaUrl = (path: string) => `http://launcher/media?path=${encodeURIComponent(path)}`
