// Where the installed program begins: its runtime can only start a CommonJS file.
module.exports = import(process.argv.includes('--comprobar') ? './comprobar.ts' : './main.ts');
