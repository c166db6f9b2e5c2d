# Hands the bytes of a file to a printer's queue as they are (data type RAW).
param(
  [Parameter(Mandatory = $true)][string]$PrinterName,
  [Parameter(Mandatory = $true)][string]$FilePath,
  # Where the compiled helper is kept between calls; without it every call compiles its own.
  [string]$HelperPath = ''
)

$ErrorActionPreference = 'Stop'
try { [Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false } catch { }

$source = @'
using System;
using System.Runtime.InteropServices;

public static class RawPrinterHelper
{
    [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Ansi)]
    private class DocInfo
    {
        [MarshalAs(UnmanagedType.LPStr)] public string Name;
        [MarshalAs(UnmanagedType.LPStr)] public string OutputFile;
        [MarshalAs(UnmanagedType.LPStr)] public string DataType;
    }

    [DllImport("winspool.drv", CharSet = CharSet.Ansi, ExactSpelling = true, SetLastError = true)]
    private static extern bool OpenPrinterA(string name, out IntPtr printer, IntPtr defaults);

    [DllImport("winspool.drv", ExactSpelling = true, SetLastError = true)]
    private static extern bool ClosePrinter(IntPtr printer);

    [DllImport("winspool.drv", CharSet = CharSet.Ansi, ExactSpelling = true, SetLastError = true)]
    private static extern int StartDocPrinterA(
        IntPtr printer, int level, [In, MarshalAs(UnmanagedType.LPStruct)] DocInfo document);

    [DllImport("winspool.drv", ExactSpelling = true, SetLastError = true)]
    private static extern bool EndDocPrinter(IntPtr printer);

    [DllImport("winspool.drv", ExactSpelling = true, SetLastError = true)]
    private static extern bool StartPagePrinter(IntPtr printer);

    [DllImport("winspool.drv", ExactSpelling = true, SetLastError = true)]
    private static extern bool EndPagePrinter(IntPtr printer);

    [DllImport("winspool.drv", ExactSpelling = true, SetLastError = true)]
    private static extern bool WritePrinter(IntPtr printer, byte[] data, int count, out int written);

    public static void Send(string printerName, byte[] data)
    {
        IntPtr printer;
        if (!OpenPrinterA(printerName, out printer, IntPtr.Zero))
            throw Failure("No se pudo abrir la impresora \"" + printerName + "\"");
        try
        {
            DocInfo document = new DocInfo();
            document.Name = "Ticket POS";
            document.DataType = "RAW";
            if (StartDocPrinterA(printer, 1, document) == 0)
                throw Failure("No se pudo iniciar el trabajo de impresion");
            try
            {
                if (!StartPagePrinter(printer)) throw Failure("No se pudo iniciar la pagina");
                try
                {
                    int written;
                    if (!WritePrinter(printer, data, data.Length, out written))
                        throw Failure("Fallo al enviar los datos a la impresora");
                    if (written != data.Length)
                        throw new Exception("La impresora solo acepto " + written + " de " + data.Length + " bytes");
                }
                finally { EndPagePrinter(printer); }
            }
            finally { EndDocPrinter(printer); }
        }
        finally { ClosePrinter(printer); }
    }

    private static Exception Failure(string message)
    {
        return new Exception(message + " (codigo " + Marshal.GetLastWin32Error() + ")");
    }
}
'@

function Import-Helper {
  if ($HelperPath) {
    try {
      if (-not (Test-Path -LiteralPath $HelperPath)) {
        Add-Type -TypeDefinition $source -OutputAssembly $HelperPath -OutputType Library
      }
      Add-Type -LiteralPath $HelperPath
      return
    } catch {
      # Another first call may be writing the same file: this one compiles in memory.
    }
  }
  Add-Type -TypeDefinition $source
}

try {
  Import-Helper
  [RawPrinterHelper]::Send($PrinterName, [System.IO.File]::ReadAllBytes($FilePath))
  [Console]::Out.WriteLine('OK')
  exit 0
} catch {
  $failure = $_.Exception
  if ($failure.InnerException) { $failure = $failure.InnerException }
  [Console]::Error.WriteLine($failure.Message)
  exit 1
}
