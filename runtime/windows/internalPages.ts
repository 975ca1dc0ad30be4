/** The host name under which the launcher's own pages are shown. It exists nowhere but inside the launcher. */
export const HOST = 'tarq.runtime'

/** The address of one of the launcher's own pages. */
export const getInternalPageUrl = (file: string) => `http://${HOST}/${file}`
