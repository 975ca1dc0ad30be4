/** Appends a number if another instance has the name. */
export function makeUniqueName(name: string, takenNames: readonly string[]): string {
  let unique = name
  for (let count = 1; takenNames.includes(unique); count++) unique = `${name}-${count}`
  return unique
}
