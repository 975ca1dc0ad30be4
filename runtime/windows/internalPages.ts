/** Host name of the launcher's own pages. It exists only within the launcher's windows. */
export const HOST = 'tarq.runtime'

export const getInternalPageUrl = (file: string) => `http://${HOST}/${file}`
