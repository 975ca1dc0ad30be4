import methods from 'undici/lib/api/index.js'
import Dispatcher from 'undici/lib/dispatcher/dispatcher.js'

// Loads only the needed parts of undici. The whole package, with a second `fetch`, web sockets and mocks, would delay each
// start. undici itself adds the methods to its dispatchers in the same way.
Object.assign(Dispatcher.prototype, methods)

export { Dispatcher }
export { default as buildConnector } from 'undici/lib/core/connect.js'
export { default as errors } from 'undici/lib/core/errors.js'
export { default as Client } from 'undici/lib/dispatcher/client.js'
export { default as Pool } from 'undici/lib/dispatcher/pool.js'
export { default as redirect } from 'undici/lib/interceptor/redirect.js'
