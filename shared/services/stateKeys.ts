// Ids of the shared states that each instance has. They contain the instance's path, without escaping.

export const getInstanceModStateKey = (path: string) => `instance-mods://${path}`
export const InstanceGroupStateKey = (path: string) => `instance-mods-group-state://${path}`
export const getInstanceGameOptionKey = (path: string) => `instance-game-option://${path}`
export const getInstanceSaveKey = (path: string) => `instance-saves://${path}`
export const getServerInfoKey = (path: string) => `instance-server-data://${path}`
