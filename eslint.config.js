/*
 * Sets the lint rules of the project: first the recommended sets for TypeScript and Vue, then the
 * project's own rules from scripts/lint, and limits on what each folder may import. ESLint reads
 * the list in order. Where several entries that match a file set the same rule, the last one wins,
 * and its options replace the earlier ones instead of adding to them.
 */
import vue from 'eslint-plugin-vue'
import typescript from 'typescript-eslint'
import circles from './scripts/lint/circles.js'
import explainedErrors from './scripts/lint/explainedErrors.js'
import fileTraps from './scripts/lint/fileTraps.js'
import knownMessageKeys from './scripts/lint/knownMessageKeys.js'
import usedExports from './scripts/lint/usedExports.js'
import wings from './scripts/lint/wings.js'

/**
 * Builds the rule that bans imports from the given folders, with one pattern for each. For 'host'
 * it catches '#host/x' and '../../host/x', but not './host/x', because the path must begin with
 * '#' or '../'. Use it once for any file: a second matching entry would replace the first list of
 * folders.
 */
const outsideOf = (folders) => ({
  'no-restricted-imports': [
    'error',
    // Not as a `group`: in its patterns, "#" begins a comment.
    { patterns: folders.map((folder) => ({ regex: `^(#|(\\.\\./)+)${folder}/`, message: `This folder must not know ${folder}/.` })) },
  ],
})

/**
 * The order matters for files/traps: its lists grow from entry to entry, and each repeats the
 * names before it, because a later list replaces the earlier one. A file in runtime/ thus ends
 * with the longest list, while a test file keeps only 'recursive readdir'. The ban on
 * child_process uses the TypeScript variant of no-restricted-imports, a separate rule name, so in
 * host/ it applies alongside the folder limits.
 */
export default typescript.config(
  { ignores: ['dist/', 'node_modules/'] },
  ...typescript.configs.recommended,
  ...vue.configs['flat/essential'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: typescript.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-non-null-assertion': 'off',
      '@typescript-eslint/no-unused-expressions': 'off',
      '@typescript-eslint/no-empty-object-type': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' }],
      'vue/multi-word-component-names': 'off',
      'no-restricted-properties': ['error', { object: 'AbortSignal', property: 'any', message: 'It loses time limits. Take joinSignals.' }],
    },
  },
  {
    plugins: { project: { rules: { circles, 'used-exports': usedExports } } },
    rules: { 'project/circles': 'error', 'project/used-exports': 'error' },
  },
  {
    plugins: { files: { rules: { traps: fileTraps } } },
    rules: { 'files/traps': ['error', 'recursive readdir'] },
  },
  { ignores: ['**/*.test.ts', 'tests/**'], rules: { 'files/traps': ['error', 'recursive readdir', 'rename'] } },
  {
    files: ['runtime/**', 'workers/**'],
    ignores: ['**/*.test.ts'],
    rules: { 'files/traps': ['error', 'recursive readdir', 'rename', 'copyFile', 'cp', 'rm', 'recursive rmdir'] },
  },
  {
    files: ['host/**', 'runtime/**'],
    ignores: ['**/*.test.ts', 'host/system/runProgram.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          name: 'node:child_process',
          importNames: ['exec', 'execFile', 'execSync', 'execFileSync', 'spawnSync'],
          message: 'Any program may hang. Take runProgram, which holds up no window and has a limit.',
        },
      ],
    },
  },
  { files: ['shared/**'], ignores: ['**/*.test.ts'], rules: outsideOf(['host', 'bridge', 'workers', 'runtime', 'classfile', 'tests']) },
  { files: ['classfile/**', 'host/**', 'bridge/**'], ignores: ['**/*.test.ts'], rules: outsideOf(['workers', 'runtime', 'tests']) },
  { files: ['ui/**'], ignores: ['**/*.test.ts'], rules: outsideOf(['host', 'bridge', 'workers', 'runtime', 'tests']) },
  { files: ['runtime/**', 'workers/**'], ignores: ['**/*.test.ts'], rules: outsideOf(['tests']) },
  {
    files: ['runtime/**', 'ui/*/**'],
    ignores: ['**/*.test.ts'],
    plugins: { order: { rules: { wings } } },
    rules: { 'order/wings': 'error' },
  },
  {
    files: ['shared/**', 'host/**', 'workers/**', 'runtime/**'],
    ignores: ['**/*.test.ts', 'shared/exceptions/**'],
    plugins: { errors: { rules: { 'explained-errors': explainedErrors } } },
    rules: { 'errors/explained-errors': 'error' },
  },
  {
    files: ['runtime/**/*Service.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'MethodDefinition[kind="method"][accessibility=/^(private|protected)$/]',
          message: 'Pages can call it like any other method of a service. Let its name begin with #, or make it a property.',
        },
      ],
    },
  },
  {
    files: ['ui/**/*.{vue,ts,js}'],
    ignores: ['**/*.test.ts'],
    plugins: { texts: { rules: { 'known-message-keys': knownMessageKeys } } },
    rules: { 'texts/known-message-keys': 'error' },
  },
)
