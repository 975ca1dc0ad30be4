/** Returns the wanted name for an instance, with a number if another instance already has it. */
export function makeUniqueName(name: string, takenNames: readonly string[]): string {
  let unique = name
  for (let count = 1; takenNames.includes(unique); count++) unique = `${name}-${count}`
  return unique
}
