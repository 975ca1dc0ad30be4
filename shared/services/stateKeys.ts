// The ids of states that exist once for each instance. The path stands in them as it is.

export const getInstanceModStateKey = (path: string) => `instance-mods://${path}`
export const InstanceGroupStateKey = (path: string) => `instance-mods-group-state://${path}`
export const getInstanceGameOptionKey = (path: string) => `instance-game-option://${path}`
export const getInstanceSaveKey = (path: string) => `instance-saves://${path}`
export const getServerInfoKey = (path: string) => `instance-server-data://${path}`
