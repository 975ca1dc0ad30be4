import { startGroupService } from '../groupService.ts'

// The service for groups, on the "internet" of the homes.
const { address } = await startGroupService('9.0.0.1', 8080)
console.log(address)
