/** The address by which pages show a picture, a film or a sound of this machine. */
export const getMediaUrl = (path: string) => `http://launcher/media?path=${encodeURIComponent(path)}`
